// Circles and ellipses with each other.
#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/Conic.h"
#include "curves/crossings/CurveIntersectionWorkers.h"
#include "curves/crossings/CurvePair.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

struct Circle2d {
  UV centre;
  double radius;
};

// One step of Newton's method towards the common point of two circles. 0: moved, 1: they run alike there, 2: on both already.
int polishCircleIntersection2d(Circle2d const& a, Circle2d const& b, UV* pnt) {
  constexpr double ACCURACY = 1e-14;
  UV const fromA = *pnt - a.centre, fromB = *pnt - b.centre;
  double const distSqrA = vecLength2dSqr(fromA), distSqrB = vecLength2dSqr(fromB);
  double const radiusSqrA = a.radius * a.radius, radiusSqrB = b.radius * b.radius;
  double const errorA = distSqrA - radiusSqrA, errorB = distSqrB - radiusSqrB;
  if (std::abs(errorA) < ACCURACY * (radiusSqrA + distSqrA) && std::abs(errorB) < ACCURACY * (radiusSqrB + distSqrB))
    return 2;
  double const product = 4 * fromA.u * fromB.v, otherProduct = 4 * fromB.u * fromA.v;
  if (almostEqual(product, otherProduct)) return 1;
  double const det = product - otherProduct;
  *pnt = *pnt - UV(fromB.v * errorA - fromA.v * errorB, fromA.u * errorB - fromB.u * errorA) * (2 / det);
  return 0;
}

// In the coordinates of the first circle, with the other's centre at `toOther`.
int crossCircles(double radius, double otherRadius, UV const& toOther, UV crossings[2]) {
  double const dist = vecLength2d(toOther), sum = radius + otherRadius, difference = std::abs(radius - otherRadius);
  bool const touch = almostEqual(dist, sum) || almostEqual(dist, difference);
  if (!touch && (dist > sum || dist < difference)) return 0;
  double const share = ((radius - otherRadius) * sum / (dist * dist) + 1) / 2;
  UV const foot = toOther * share;  // of the common chord
  crossings[0] = foot;
  int count = 1;
  if (!touch) {
    UV const along(-toOther.v / dist, toOther.u / dist);
    double s[2];
    count = circXLine2d(radius, foot, along, DOUBLE_EPS, s);
    for (int i = 0; i < count; ++i) crossings[i] = foot + along * s[i];
  }
  for (int i = 0; i < count; ++i)
    (void)polishCircleIntersection2d({UV(0, 0), radius}, {toOther, otherRadius}, &crossings[i]);
  return count;
}

// Where the first conic crosses the plane of the second one and comes near to it.
CompareSetResult intersectAcrossPlanes(CurvePair const& pair, Conic const& conic1, Conic const& conic2, double tol) {
  double crossings[2];
  int const count = conic1.crossPlane(conic2.getCentre(), conic2.getNormal(), crossings);
  CompareSetResult result = CSR_DISJOINT;
  for (int i = 0; i < count; ++i) {
    double pnt[3], foot[3], param, dist;
    if (!pair.first.accepts(crossings[i])) continue;
    pair.first.curve->evaluate(false, crossings[i], pnt);
    if (pair.second.curve->projectPoint(pnt, foot, &param, /*normalized=*/false, &dist) || dist > tol ||
        !pair.second.accepts(param))
      continue;
    pair.append(crossings[i], param, foot);
    result = CSR_POINTS;
  }
  return result;
}

// From left to right in the frame of the rounder conic, the upper one first.
CompareSetResult intersectInPlane(CurvePair const& pair, Conic const& rounder, Conic const& flatter, double tol) {
  XYZ const &centre = rounder.getCentre(), &x = rounder.getXDir(), &y = rounder.getYDir();
  Ellipse2d const ellipse = rounder.project(centre, x, y);
  EllipseContacts contacts = findEllipseContacts(ellipse, flatter.project(centre, x, y), tol);
  if (contacts.coincide)
    return pair.first.withinBounds && pair.second.withinBounds ? compareOnOneCarrier(pair, /*touchingEndsCount=*/true)
                                                               : CSR_OVERLAP;

  stableInsertionSort(contacts.angles.m_items, contacts.angles.m_items + contacts.angles.size(),
                      [&ellipse](double a, double b) {
                        UV const first = ellipse.pointAt(a), second = ellipse.pointAt(b);
                        return almostEqual(first.u, second.u) ? first.v > second.v : first.u < second.u;
                      });
  BoundedArr<XYZ, 4> found;
  for (int i = 0; i < contacts.angles.size(); ++i) {
    XYZ pnt;
    double params[2] = {0, 0};
    rounder.getCurve().evaluate(false, contacts.angles[i], pnt);
    if (pair.first.needsParam()) (void)pair.first.curve->projectPoint(pnt, nullptr, &params[0]);
    if (pair.second.needsParam()) (void)pair.second.curve->projectPoint(pnt, nullptr, &params[1]);
    bool const isRepeated = std::any_of(found.m_items, found.m_items + found.size(),
                                        [&](XYZ const& before) { return vecDist(before, pnt) <= tol; });
    if (isRepeated || !pair.first.accepts(params[0]) || !pair.second.accepts(params[1])) continue;
    pair.append(params[0], params[1], pnt);
    found.append(pnt);
  }
  return found.size() ? CSR_POINTS : CSR_DISJOINT;
}

}

CompareSetResult intersectTwoArcs(CurvePair const& pair) {
  Conic const conic1(*pair.first.curve), conic2(*pair.second.curve);
  double const radius1 = conic1.getLargerRadius(), radius2 = conic2.getLargerRadius();
  XYZ const toOther = conic1.getCoords(conic2.getCentre() - conic1.getCentre());
  if (!vecsAreParallel(conic1.getNormal(), conic2.getNormal())) {
    double const reach = radius1 + radius2 + pair.getTol(TessEpsCntrl().getVertexEps());
    bool const mayMeet = toOther.length() <= reach || std::min(radius1, radius2) <= DOUBLE_EPS;
    return mayMeet ? intersectComplexCurveWithCurve(pair) : CSR_DISJOINT;
  }

  if (std::abs(toOther.z) > DOUBLE_EPS) return CSR_DISJOINT;
  if (vecLength2d(toOther) < DOUBLE_EPS)
    return std::abs(radius1 - radius2) > DOUBLE_EPS ? CSR_DISJOINT
                                                    : compareOnOneCarrier(pair, /*touchingEndsCount=*/false);

  UV crossings[2];
  int const count = crossCircles(radius1, radius2, UV(toOther), crossings);
  CompareSetResult result = CSR_DISJOINT;
  for (int i = 0; i < count; ++i) {
    double const param = conic1.getParam(crossings[i]);
    double pnt[3];
    pair.first.curve->evaluate(false, param, pnt);
    XYZ const seen = conic2.getCoords(XYZ(pnt) - conic2.getCentre());
    double const otherParam = conic2.getParam(UV(seen));
    if (!pair.first.accepts(param) || !pair.second.accepts(otherParam)) continue;
    pair.append(param, otherParam, pnt);
    result = CSR_POINTS;
  }
  return result;
}

CompareSetResult intersectArcsOrEllipses(CurvePair const& pair) {
  Conic const conic1(*pair.first.curve), conic2(*pair.second.curve);
  if (std::min(conic1.getSmallerRadius(), conic2.getSmallerRadius()) <= DOUBLE_EPS)
    return A_FAIL(CSR_FAILURE, 5, "Degenerate arcs/ellipse intersection not yet handled.");
  double const tol = pair.getTol(TessEpsCntrl().getVertexEps());
  if (!vecsAreParallel(conic1.getNormal(), conic2.getNormal())) return intersectAcrossPlanes(pair, conic1, conic2, tol);
  if (planePntDist(conic2.getCentre(), conic1.getCentre(), conic1.getNormal()) > tol) return CSR_DISJOINT;
  bool const secondIsRounder = conic1.getRoundness() < conic2.getRoundness();
  return intersectInPlane(pair, secondIsRounder ? conic2 : conic1, secondIsRounder ? conic1 : conic2, tol);
}
