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

// In the coordinates of the first circle, with the other's centre at `toOther`. Circles that miss each other touch within
// tol; crossings are never merged for more than 1e-9.
int crossCircles(double radius, double otherRadius, UV const& toOther, double tol, UV crossings[2]) {
  double const dist = vecLength2d(toOther), sum = radius + otherRadius, difference = std::abs(radius - otherRadius);
  if (dist > sum + tol || dist < difference - tol) return 0;
  double const share = ((radius - otherRadius) * sum / (dist * dist) + 1) / 2;
  UV const foot = toOther * share;  // of the common chord
  if (dist >= sum - DOUBLE_EPS || dist <= difference + DOUBLE_EPS) {
    crossings[0] = foot;
    return 1;
  }
  UV const along(-toOther.v / dist, toOther.u / dist);
  double s[2];
  int const count = circXLine2d(radius, foot, along, DOUBLE_EPS, s);
  for (int i = 0; i < count; ++i) crossings[i] = foot + along * s[i];
  return count;
}

// Reports a place on or near both conics.
void addPlace(CurvePair const& pair, double const* pnt, CompareSetResult* result) {
  double params[2];
  (void)pair.first.curve->projectPoint(pnt, nullptr, &params[0]);
  (void)pair.second.curve->projectPoint(pnt, nullptr, &params[1]);
  if (!pair.first.accepts(params[0]) || !pair.second.accepts(params[1])) return;
  pair.append(params[0], params[1], pnt);
  *result = CSR_POINTS;
}

// Where either conic passes the plane of the other one and comes near to it. Both have to be asked: a conic that only just
// touches the line common to both planes may miss the other's crossings with it.
CompareSetResult intersectAcrossPlanes(CurvePair const& pair, Conic const& conic1, Conic const& conic2, double tol) {
  BoundedArr<XYZ, 4> found;
  auto const addCrossings = [&](Conic const& conic, Conic const& other) {
    double crossings[2];
    int const count = conic.crossPlane(other.getCentre(), other.getNormal(), tol, crossings);
    for (int i = 0; i < count; ++i) {
      XYZ pnt;
      double dist = UNSET_DOUBLE;
      conic.getCurve().evaluate(false, crossings[i], pnt);
      (void)other.getCurve().projectPoint(pnt, nullptr, nullptr, /*normalized=*/false, &dist);
      bool const isNew = std::none_of(found.m_items, found.m_items + found.size(),
                                      [&](XYZ const& before) { return vecDist(before, pnt) <= tol; });
      if (dist <= tol && isNew) found.append(pnt);
    }
  };
  addCrossings(conic1, conic2);
  addCrossings(conic2, conic1);
  CompareSetResult result = CSR_DISJOINT;
  for (int i = 0; i < found.size(); ++i) addPlace(pair, found[i], &result);
  return result;
}

// From left to right in the frame of the rounder conic, the upper one first.
CompareSetResult intersectInPlane(CurvePair const& pair, Conic const& rounder, Conic const& flatter, double tol) {
  XYZ const &centre = rounder.getCentre(), &x = rounder.getXDir(), &y = rounder.getYDir();
  Ellipse2d const ellipse = rounder.project(centre, x, y);
  EllipseContacts contacts = findEllipseContacts(ellipse, flatter.project(centre, x, y), tol);
  if (contacts.coincide) return compareOnOneCarrier(pair);

  stableInsertionSort(contacts.angles.m_items, contacts.angles.m_items + contacts.angles.size(),
                      [&ellipse](double a, double b) {
                        UV const first = ellipse.pointAt(a), second = ellipse.pointAt(b);
                        return almostEqual(first.u, second.u) ? first.v > second.v : first.u < second.u;
                      });
  CompareSetResult result = CSR_DISJOINT;
  for (int i = 0; i < contacts.angles.size(); ++i) {
    double pnt[3];
    rounder.getCurve().evaluate(false, contacts.angles[i], pnt);
    addPlace(pair, pnt, &result);
  }
  return result;
}

}

CompareSetResult intersectTwoArcs(CurvePair const& pair) {
  Conic const conic1(*pair.first.curve), conic2(*pair.second.curve);
  if (!vecsAreParallel(conic1.getNormal(), conic2.getNormal())) return intersectArcsOrEllipses(pair);

  double const tol = pair.getTol(DOUBLE_EPS);
  double const radius1 = conic1.getLargerRadius(), radius2 = conic2.getLargerRadius();
  XYZ const toOther = conic1.getCoords(conic2.getCentre() - conic1.getCentre());
  if (std::abs(toOther.z) > tol) return CSR_DISJOINT;
  if (vecLength2d(toOther) <= tol) return std::abs(radius1 - radius2) > tol ? CSR_DISJOINT : compareOnOneCarrier(pair);

  UV crossings[2];
  int const count = crossCircles(radius1, radius2, UV(toOther), tol, crossings);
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
