// Lines with surfaces of revolution. Straight profiles sweep a cylinder, a disc or a cone, arcs a torus or a sphere, which
// are solved in closed form, wherever the profile ends. Along any other profile the contacts are searched.
#include <algorithm>
#include <cmath>
#include <complex>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/surfaceCurve/SurfaceCurveContacts.h"
#include "intersection/surfaceCurve/SurfaceCurveHits.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

struct Request {
  SurfRev const& surf;
  GLine const& line;
  bool bounded, normalized;
  Arr<double[2]>* uvs;  // never null
  Arr<double>* params;
  Arr<double[3]>* pnts;
  Err* err;
};

// Where the axis passes the height of a point of the surface.
XYZ findAxisPoint(SurfRev const& surf, UV const& uv) {
  XYZ pnt;
  surf.evaluate(uv, pnt);
  return surf.getCenter() + surf.getAxis() * vecDot(pnt - surf.getCenter(), surf.getAxis());
}

CompareSetResult intersectCylinderOfRevolution(Request const& r) {
  double x[3], y[3], axis[3], D1[2][3];
  r.surf.getVecs(x, y, axis, nullptr);
  r.surf.evaluate(UV(0, 0), nullptr, D1);
  if (vecsAreParallel(D1[1], axis) < 0) vecScale(axis, -1, axis);
  XYZ const base = findAxisPoint(r.surf, UV(0, 0));
  CylSurf const cylinder(x, y, axis, &base.x, r.surf.evaluateRadius(r.surf.getProfileEndParam(0)));
  return intCylSurfWithLine(&cylinder, &r.line, r.bounded, r.normalized, r.uvs, r.params, r.pnts);
}

CompareSetResult intersectDisc(Request const& r) {
  double const start = r.surf.getProfileEndParam(0);
  XYZ x, y;
  r.surf.getVecs(x, y, nullptr, nullptr);
  Plane const plane(x, y, findAxisPoint(r.surf, UV(0, start)));
  double place[2], param, pnt[3], corners[2][2];
  CompareSetResult const result = intersectPlaneWithLine(&plane, &r.line, r.bounded, r.normalized, place, &param, pnt);
  if (result != CSR_POINTS) return result;

  double const dist = vecLength2d(place), startRadius = r.surf.evaluateRadius(start);
  bool const growsOutward = r.surf.evaluateRadius(r.surf.getProfileEndParam(1)) > startRadius;
  double uv[2] = {0, start + (growsOutward ? dist - startRadius : startRadius - dist)};
  if (dist >= DOUBLE_EPS)
    uv[0] = std::atan2(place[1], place[0]);
  else if (!r.surf.getEnvelopeCorners(corners))
    uv[0] = corners[0][0];
  r.uvs->append(uv);
  if (r.params) r.params->append(param);
  if (r.pnts) r.pnts->append(pnt);
  return CSR_POINTS;
}

CompareSetResult intersectConeOfRevolution(Request const& r) {
  *r.err = ERR_FAILURE;
  double D1[2][3], apex[3], apexParam = 0;
  r.surf.evaluate(UV(0, 0), nullptr, D1);
  if (vecsAreParallel(D1[1], r.surf.getAxis())) return A_FAIL(CSR_DISJOINT, 5, "SurfRev is a degenerate cone.");
  if (r.surf.getConeVertex(apex, &apexParam)) return A_FAIL(CSR_DISJOINT, 5, "getConeVertex failed unexpectedly.");
  Owner<ConeSurf> cone;
  TrfUV toSurface;
  if (r.surf.getTangentConeAtSingularPnt(UV(0, apexParam), &cone, &toSurface))
    return A_FAIL(CSR_DISJOINT, 5, "getTangentConeAtSingularPnt failed.");
  CompareSetResult const result =
      intConeSurfWithLine(cone.get(), &r.line, r.bounded, r.normalized, r.uvs, r.params, r.pnts, r.err);
  for (double* uv : *r.uvs) (void)toSurface.transformPoint(uv);
  return result;
}

// In the surface's frame, with its size as the unit of length: the polynomial's double roots, which are tangent contacts,
// are told from rounding by that.
class TorusEquation {
 public:
  // centreX: of the profile's circle, 0 for a sphere. The line is base + t dir.
  TorusEquation(double centreX, double radius, XYZ const& base, XYZ const& dir, double height) {
    double const w = base.z - height, dz = dir.z;
    if (std::abs(centreX) <= DOUBLE_EPS) {
      m_degree = 2;
      m_coeffs[0] = base.x * base.x + base.y * base.y + w * w - radius * radius;
      m_coeffs[1] = 2 * (base.x * dir.x + base.y * dir.y + w * dz);
      m_coeffs[2] = vecDot(dir, dir);
      return;
    }
    double const A = dir.x * dir.x + dir.y * dir.y, B = base.x * dir.x + base.y * dir.y;
    double const C = base.x * base.x + base.y * base.y, wSqr = w * w, L = A + dz * dz;
    double const S = centreX * centreX + radius * radius, M = centreX * centreX - radius * radius;
    m_degree = 4;
    m_coeffs[0] = C * C + M * M + wSqr * wSqr + 2 * (M * wSqr - S * C + wSqr * C);
    m_coeffs[1] = 4 * ((M + C + wSqr) * dz * w + (C - S + wSqr) * B);
    m_coeffs[2] = 4 * B * B + 2 * (M * dz * dz + L * C + (wSqr - S) * A) + 6 * dz * dz * wSqr + 8 * dz * w * B;
    m_coeffs[3] = 4 * L * (B + w * dz);
    m_coeffs[4] = L * L;
  }

  Err solve(BoundedArr<double, 4>* roots) const {
    std::complex<double> all[4];
    int count = 0;
    if (polyEqnRoots(m_degree, m_coeffs, all, &count)) return ERR_FAILURE;
    constexpr double NOISE = 2e-6;  // parts a double root
    for (int i = 0; i < count; ++i) {
      if (!almostEqual(all[i].imag(), 0)) continue;
      bool const isDouble = i + 1 < count && std::abs(all[i + 1] - all[i]) <= NOISE;
      roots->append(isDouble ? (all[i].real() + all[i + 1].real()) / 2 : all[i].real());
      if (isDouble) ++i;
    }
    return ERR_SUCCESS;
  }

 private:
  int m_degree = 0;
  double m_coeffs[5] = {};
};

class TorusLineSearch {
 public:
  explicit TorusLineSearch(Request const& r) : m_r(r) {}

  CompareSetResult run() {
    double centreX = 0, radius = 0, height = 0;
    if (m_r.surf.getTorusAttributes(&centreX, &radius, &height))
      return A_FAIL(CSR_FAILURE, 5, "intSurfRevWithLine() got corrupted torus.");
    Trf toCanonical;
    if (m_r.surf.getTrfToCanonical(&toCanonical)) return CSR_FAILURE;

    XYZ const centre = m_r.surf.getCenter() + m_r.surf.getAxis() * height;
    XYZ base, dir = m_r.line.getVec();
    (void)m_r.line.projectPoint(centre, base, &m_baseParam);
    toCanonical.transformPoint(base);
    toCanonical.transformVector(dir);
    if (m_r.bounded && passesAboveOrBelow(base.z - height, dir.z, radius)) return CSR_DISJOINT;

    double const size = std::abs(centreX) + radius;
    if (size <= DOUBLE_EPS) return CSR_DISJOINT;
    constexpr double MARGIN = 1e-6;  // far more than the roots' noise
    if (vecLength(base - XYZ(0, 0, height)) > (1 + MARGIN) * size) return CSR_DISJOINT;
    BoundedArr<double, 4> roots;
    if (TorusEquation(centreX / size, radius / size, base * (1 / size), dir, height / size).solve(&roots))
      return A_FAIL(CSR_FAILURE, 5, "polyEqnRoots failed in intSurfRevWithLine.");
    for (int i = 0; i < roots.size(); ++i)
      if (addRoot(m_baseParam + roots[i] * size)) return CSR_FAILURE;
    return m_r.uvs->empty() ? CSR_DISJOINT : CSR_POINTS;
  }

 private:
  bool passesAboveOrBelow(double base, double slope, double radius) const {
    double range[2];
    m_r.line.getEndParams(range);
    double const heights[2] = {base + (range[0] - m_baseParam - DOUBLE_EPS) * slope,
                               base + (range[1] - m_baseParam + DOUBLE_EPS) * slope};
    double const reach = radius + DOUBLE_EPS;
    return std::min(heights[0], heights[1]) > reach || std::max(heights[0], heights[1]) < -reach;
  }

  Err addRoot(double param) {
    XYZ pnt, onSurface, normal;
    UV uv;
    m_r.line.evaluate(false, param, pnt);
    if (Err const err = m_r.surf.projectPntToSurf(pnt, uv)) {
      if (err != ERR_SINGULAR) return A_FAIL(ERR_FAILURE, 5, "projectPntToSurf failed in intSurfRevWithLine.");
      m_r.surf.evaluate(uv, onSurface);
      if (!vecAlmostEqual(onSurface, pnt)) return ERR_SUCCESS;
    } else {
      m_r.surf.evaluate(uv, onSurface, nullptr, nullptr, normal);
      bool const crosses = std::abs(vecDot(m_r.line.getVec(), normal)) > TENTH_DEGREE;
      bool const isExact = vecDist(onSurface, pnt) < DOUBLE_EPS;
      if (crosses && !isExact && !refineSurfCurveIntersection(&m_r.surf, &m_r.line, uv, &param))
        m_r.line.evaluate(false, param, pnt);
    }
    for (int i = 0; i < m_found.size(); ++i)
      if (almostEqual(m_found[i], param)) return ERR_SUCCESS;
    m_found.append(param);
    double const place = m_r.line.isBound() ? m_r.line.normalizeParam(param) : 0;
    if (m_r.bounded && !(place >= -DOUBLE_EPS && place <= 1 + DOUBLE_EPS)) return ERR_SUCCESS;
    m_r.uvs->append(uv);
    if (m_r.params) m_r.params->append(m_r.normalized ? place : param);
    if (m_r.pnts) m_r.pnts->append(pnt);
    return ERR_SUCCESS;
  }

  Request const& m_r;
  double m_baseParam = 0;
  BoundedArr<double, 4> m_found;
};

// The stretch on which a line can meet the surface: that in a ball around it. ERR_OUTSIDE: there is none.
Err findReach(SurfRev const& surf, GLine const& line, double* range) {
  GCurve const& profile = *surf.getProfile();
  double period = 0, lo[3], hi[3];
  profile.getEndParams(range);
  if (profile.isParamCyclic(&period)) range[1] = range[0] + period;
  if (profile.computeSegmentBBox(range[0], range[1], lo, hi)) return ERR_FAILURE;
  double const radius = std::hypot(std::max(std::abs(lo[0]), std::abs(hi[0])), (hi[2] - lo[2]) / 2);
  XYZ const centre = surf.getCenter() + surf.getAxis() * ((lo[2] + hi[2]) / 2);

  constexpr double MARGIN = 1;  // so that no end of the stretch comes near the surface
  double const nearest = vecDot(centre - XYZ(line.getOrigin()), line.getVec()), dist = line.pntLineDist(centre);
  if (dist > radius + MARGIN) return ERR_OUTSIDE;
  double const half = std::sqrt((radius + MARGIN) * (radius + MARGIN) - dist * dist) + MARGIN;
  range[0] = nearest - half;
  range[1] = nearest + half;
  return ERR_SUCCESS;
}

CompareSetResult searchAlongLine(Request const& r) {
  SurfaceCurveHits hits(r.surf, r.line, r.bounded, r.normalized, r.uvs, r.params, r.pnts);
  double range[2], bounds[2];
  if (Err const err = findReach(r.surf, r.line, range)) return err == ERR_OUTSIDE ? CSR_DISJOINT : CSR_FAILURE;
  if (r.bounded && r.line.isBound()) {
    r.line.getEndParams(bounds);
    range[0] = std::max(range[0], bounds[0]);
    range[1] = std::min(range[1], bounds[1]);
    if (range[0] > range[1]) return CSR_DISJOINT;
  }
  Arr<SurfaceCurveContact> contacts;
  CompareSetResult const result = findSurfaceCurveContacts(r.surf, r.line, range, &contacts);
  // A line across the axis meets the surface's parallel circles one after the other.
  constexpr double SAME_CIRCLE = 1e-6;
  if (vecsAreOrthogonal(r.line.getVec(), r.surf.getAxis()))
    stableInsertionSort(
        contacts.begin(), contacts.end(),
        [](SurfaceCurveContact const& a, SurfaceCurveContact const& b) { return a.uv.v < b.uv.v - SAME_CIRCLE; });
  for (SurfaceCurveContact const& contact : contacts) hits.add(contact.param, contact.pnt, contact.uv);
  // A profile may be straight for a while, and the line a ruling there.
  return result == CSR_OVERLAP ? CSR_WHOLE_A : result;
}

// Rounding puts the profiles of cylinders askew to the axis, by which they pass for cones. Long cones may be as slim.
bool isAskewCylinder(SurfRev const& surf) {
  double D1[2][3];
  surf.evaluate(UV(0, 0), nullptr, D1);
  double const radii[2] = {surf.evaluateRadius(surf.getProfileEndParam(0)),
                           surf.evaluateRadius(surf.getProfileEndParam(1))};
  return vecsAreParallel(D1[1], surf.getAxis()) && std::abs(radii[1] - radii[0]) <= TessDefaults::VertexEps;
}

CompareSetResult intersectByKind(Request const& r) {
  // A straight spline makes the same surfaces, but doesn't count v by its length.
  int const profileType = r.surf.getProfile()->curveType();
  if (profileType != GCT_LINE && profileType != GCT_ARC) return searchAlongLine(r);
  switch (r.surf.getGeomType()) {
    case SurfRev::SurfRevDegen:
    case SurfRev::SurfRevCylinder:
      return intersectCylinderOfRevolution(r);
    case SurfRev::SurfRevPlane:
      return intersectDisc(r);
    case SurfRev::SurfRevCone:
      return isAskewCylinder(r.surf) ? intersectCylinderOfRevolution(r) : intersectConeOfRevolution(r);
    case SurfRev::SurfRevTorus:
    case SurfRev::SurfRevSphere:
      return TorusLineSearch(r).run();
    default:
      return searchAlongLine(r);
  }
}

// Solutions on the far side of the axis belong to the profile's mirror image.
CompareSetResult keepOwnSide(Request const& r) {
  double corners[2][2];
  bool const hasEnvelope = !r.surf.getEnvelopeCorners(corners);
  for (int i = r.uvs->size() - 1; i >= 0; --i) {
    double* const uv = (*r.uvs)[i];
    if (hasEnvelope) uv[0] = putInRange(uv[0], (corners[0][0] + corners[1][0]) / 2, TWO_PI);
    XYZ pnt;
    r.surf.getProfile()->evaluate(false, uv[1], pnt);
    if (pnt.x >= -DOUBLE_EPS) continue;
    r.uvs->remove(i);
    if (r.params) r.params->remove(i);
    if (r.pnts) r.pnts->remove(i);
  }
  return r.uvs->empty() ? CSR_DISJOINT : CSR_POINTS;
}

}

CompareSetResult intSurfRevWithLine(SurfRev const* surf, GLine const* line, bool bounded, bool normalized,
                                    Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts, Err* err) {
  Err ownErr;
  if (!err) err = &ownErr;
  *err = ERR_SUCCESS;
  Arr<double[2]> ownUVs;
  if (!uvs) uvs = &ownUVs;
  uvs->clear();
  if (params) params->clear();
  if (pnts) pnts->clear();
  if (!surf || !surf->getProfile() || !line) return CSR_FAILURE;
  Request const request = {*surf, *line, bounded, normalized, uvs, params, pnts, err};
  CompareSetResult const result = intersectByKind(request);
  return result == CSR_POINTS ? keepOwnSide(request) : result;
}
