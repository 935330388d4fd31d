/*
 * Decides whether a curve lies on a surface, measures how far a curve or edge strays from one, and
 * tells whether two surfaces meet in a circle. Closed-form tests for lines and arcs on planes,
 * cylinders and cones come first; what they can't settle is sampled and projected point by point.
 * The measuring functions share a gauge that keeps the greatest distance seen. The circle test
 * reduces each surface to an axis and a kind of profile, and looks at the ends of the trace only
 * where these leave the answer open.
 */
#include "intersection/projection/CurveOnSurface.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/GEdge.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"

static char const A_SOURCE[] = "SurfaceUtilInternal";

// A curve that strays is a valid answer, not an error: it gives ERR_SUCCESS with liesOn false.
// Callers have to look at both.
Err curveLiesOnSurface(GCurve const* curve, Surface const* surface, TessEpsCntrl const& tols, bool* liesOn) {
  if (liesOn) *liesOn = false;
  if (!curve || !surface || !liesOn) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for curveLiesOnSurface.");
  Err const err = curveLiesOnSurfAnalytic(curve, surface, tols, liesOn);
  if (!err) return ERR_SUCCESS;
  // ERR_NOT_APPLICABLE is the ordinary way into the sampling and stays silent. Any other error is
  // reported, but the sampling still gets its chance.
  if (err != ERR_NOT_APPLICABLE) A_WARN(5, "curveLiesOnSurfAnalytic failed; resorting to a numerical computation.");
  if (!curve->isBound()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "A bounded curve is required.");

  double range[2], uv[2] = {0, 0}, dist = 0;
  curve->getEndParams(range);
  int count = 0;
  if (curve->getNumTessPnts(TessellationTols(tols), &count)) return ERR_FAILURE;
  // Two samples would be just the ends, and a chord of a sphere has both of them on the surface.
  // The third puts a point in the middle; it also keeps the divisor count - 1 above zero.
  count = std::max(count, 3);
  for (int i = 0; i < count; ++i) {
    double pnt[3];
    curve->evaluate(false, std::lerp(range[0], range[1], double(i) / (count - 1)), pnt);
    UV const guess = uv;
    // The first point has no neighbour to start from, so it is marked as failed and goes straight
    // to the full search. Each later point starts from the parameters found for the one before.
    // ERR_SINGULAR counts as a usable projection here: its distance is compared like any other.
    Err projected = i == 0 ? ERR_FAILURE : surface->projectPntToSurfwGuess(pnt, uv, &dist, guess);
    if (projected && projected != ERR_SINGULAR) {
      if (i > 0) A_WARN(5, "projectPntToSurfwGuess; resorting to slower projectPntToSurf.");
      projected = surface->projectPntToSurf(pnt, uv, &dist);
    }
    if (projected && projected != ERR_SINGULAR) return A_FAIL(ERR_FAILURE, 5, "Cannot project point to surface.");
    // One point out of tolerance settles the matter; liesOn is still false from the top.
    if (dist > tols.getVertexEps()) return ERR_SUCCESS;
  }
  *liesOn = true;
  return ERR_SUCCESS;
}

namespace {

// A line, or a circle with its axis.
struct LineOrArc {
  // For a line, its origin and direction; for an arc, the centre and the axis of its circle. The
  // bounds of an arc are not kept, so an arc is judged as a full circle.
  XYZ pnt, dir;
  double radius;  // 0: a line
  // Needed by the cone test, which has to ask a line for its ends.
  GCurve const* curve;
};

// One point in the plane and the right direction are enough: a circle needs its axis along the
// normal, a line has to run square to it.
bool liesOnPlane(LineOrArc const& c, Plane const& plane, double tol) {
  XYZ const normal = plane.getNorm();
  return planePntDist(c.pnt, plane.getOrigin(), normal) < tol &&
         (c.radius > 0 ? vecsAreParallel(c.dir, normal) != 0 : vecsAreOrthogonal(c.dir, normal));
}

// A line must be parallel to the axis at the distance of the radius; a circle must be centred on
// the axis and have the same radius. The radii are compared by almostEqual, not by the vertex
// tolerance.
bool liesOnCylinder(LineOrArc const& c, CylSurf const& cyl, double tol) {
  if (!vecsAreParallel(c.dir, cyl.getAxis())) return false;
  double const fromAxis = linePntDist(c.pnt, cyl.getCenter(), cyl.getAxis());
  return c.radius > 0 ? fromAxis < tol && almostEqual(c.radius, cyl.getRadius())
                      : almostEqual(fromAxis, cyl.getRadius());
}

// Whether a height over the apex belongs to the nappe that the envelope lies on. One on both nappes, or none, excludes
// nothing.
bool isOnUsedNappe(ConeSurf const& cone, double height, double tol) {
  double corners[2][2];
  if (cone.getEnvelopeCorners(corners)) return true;
  // The envelope is given in v, which runs against the axis when the cosine of the half angle is
  // negative, so the height changes sign before the comparison.
  double const v = std::cos(cone.getHalfAngle()) < 0 ? -height : height;
  // An envelope from v = 2 to 5 lies on the positive nappe: a height of 3 passes, one of -3 fails.
  // The tolerance lets the apex itself through.
  if (corners[0][1] >= -DOUBLE_EPS) return v >= -tol;
  return corners[1][1] >= -DOUBLE_EPS || v <= tol;
}

bool liesOnCone(LineOrArc const& c, ConeSurf const& cone, double tol) {
  XYZ const apex = cone.getCenter(), axis = cone.getAxis();
  auto const getHeight = [&](XYZ const& pnt) { return vecDot(pnt - apex, axis); };
  // Working with sine and cosine instead of the tangent avoids a division. A circle of radius 3 at
  // height 4 lies on a cone with s = 0.6 and t = 0.8, as 3 * 0.8 = 4 * 0.6 = 2.4.
  double const s = std::abs(std::sin(cone.getHalfAngle())), t = std::abs(std::cos(cone.getHalfAngle()));
  if (c.radius > 0) {
    double const height = getHeight(c.pnt);
    return vecsAreParallel(c.dir, axis) && linePntDist(c.pnt, apex, axis) < tol &&
           std::abs(c.radius * t - std::abs(height) * s) < tol && isOnUsedNappe(cone, height, tol);
  }
  // A straight line on a cone is a ruling: it passes through the apex and makes the half angle
  // with the axis. Near that angle the cosine changes by s times the change of angle, so the
  // factor s turns the angular tolerance into one for cosines.
  if (linePntDist(apex, c.pnt, c.dir) >= tol || std::abs(std::abs(vecDot(c.dir, axis)) - t) > DIRECTION_TOL * s)
    return false;
  if (!c.curve->isBound()) return true;
  XYZ ends[2];
  c.curve->getEnds(ends[0], ends[1]);
  // A segment across the apex has its ends on different nappes, so both are tested.
  return isOnUsedNappe(cone, getHeight(ends[0]), tol) && isOnUsedNappe(cone, getHeight(ends[1]), tol);
}

// ERR_NOT_APPLICABLE for other kinds of curve is what sends curveLiesOnSurface to its sampling.
Err readLineOrArc(GCurve const& curve, LineOrArc* out) {
  int const type = curve.curveType();
  if (type != GCT_LINE && type != GCT_ARC) return ERR_NOT_APPLICABLE;
  GLine const* const line = type == GCT_LINE ? dynamic_cast<GLine const*>(&curve) : nullptr;
  GArc const* const arc = type == GCT_ARC ? dynamic_cast<GArc const*>(&curve) : nullptr;
  if (line) *out = {line->getOrigin(), line->getVec(), 0, line};
  if (arc) {
    *out = {{}, {}, arc->getRadius(), arc};
    arc->getVecs(nullptr, nullptr, out->dir, out->pnt);
  }
  if (line || arc) return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType() and downcast().");
}

}

Err curveLiesOnSurfAnalytic(GCurve const* curve, Surface const* surface, TessEpsCntrl const& tols, bool* liesOn) {
  if (liesOn) *liesOn = false;
  if (!curve || !surface || !liesOn) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for curveLiesOnSurfAnalytic.");
  LineOrArc simple;
  if (Err const err = readLineOrArc(*curve, &simple)) return err;
  double const tol = tols.getVertexEps();
  switch (surface->surfaceType()) {
    case SURF_TYPE_PLANE:
      if (auto const* plane = surfaceCast<Plane>(surface)) {
        *liesOn = liesOnPlane(simple, *plane, tol);
        return ERR_SUCCESS;
      }
      break;
    case SURF_TYPE_CYLSURF:
      if (auto const* cyl = surfaceCast<CylSurf>(surface)) {
        *liesOn = liesOnCylinder(simple, *cyl, tol);
        return ERR_SUCCESS;
      }
      break;
    case SURF_TYPE_CONESURF:
      if (auto const* cone = surfaceCast<ConeSurf>(surface)) {
        *liesOn = liesOnCone(simple, *cone, tol);
        return ERR_SUCCESS;
      }
      break;
    default:
      return ERR_NOT_APPLICABLE;
  }
  // Reached when a surface's type and its class disagree. The caller above then resorts to
  // sampling.
  return A_FAIL(ERR_FAILURE, 5, "Inconsistency between surfaceType() and downcast().");
}

namespace {

// The greatest distance of points from a surface. Points that can't be projected don't count.
class DistanceGauge {
 public:
  explicit DistanceGauge(Surface const& surface) : m_surface(surface) {}

  void add(double const* pnt) {
    double uv[2], dist = 0;
    // The distance to a singular point of the surface is still a distance, so ERR_SINGULAR is not
    // a reason to drop the point.
    Err const err = m_surface.projectPntToSurf(pnt, uv, &dist);
    if (err && err != ERR_SINGULAR)
      A_WARN(8, "projectPntToSurf failed in dbgCheckCurveSurfDist; ignoring this point.");
    else
      m_max = std::max(m_max, dist);
  }
  double getMax() const { return m_max; }

 private:
  Surface const& m_surface;
  double m_max = 0;
};

// The chords between the edge's own points, evenly spread over it.
Err measurePolyline(GEdge const& edge, Surface const& surface, double* maxDist) {
  constexpr int NUM_PARTS = 4;
  int const numChords = edge.numPnts() - 1;
  if (numChords < 2) return A_FAIL(ERR_FAILURE, 5, "Too few EdgePnts.");
  DistanceGauge gauge(surface);
  XYZ ends[2];
  for (int i = 0; i <= numChords; ++i) {
    // The end of the last chord becomes the start of the next. The first pass only loads a point
    // and measures nothing; after it, each chord is measured at 0, 1/4, 1/2, 3/4 and 1 of its
    // length.
    ends[0] = ends[1];
    if (edge.evalxyz(double(i) / numChords, ends[1], nullptr, nullptr)) return ERR_FAILURE;
    for (int k = 0; i > 0 && k <= NUM_PARTS; ++k) gauge.add(ends[0] + (ends[1] - ends[0]) * (double(k) / NUM_PARTS));
  }
  *maxDist = gauge.getMax();
  return ERR_SUCCESS;
}

}

Err dbgCheckCurveSurfDist(GCurve const* curve, GEdge const* edge, Surface const* surface, TessEpsCntrl const* tols,
                          double* maxDist, double* maxPolylineDist, bool warn) {
  if (maxDist) *maxDist = UNSET_DOUBLE;
  if (maxPolylineDist) *maxPolylineDist = UNSET_DOUBLE;
  // Exactly one of curve and edge must be given; both or neither is refused.
  if (!curve == !edge || (curve && !curve->isBound()) || !surface || !tols)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for dbgCheckCurveSurfDist.");
  constexpr int NUM_STEPS = 99;
  // An edge is evaluated over 0 to 1, a curve over its own end parameters.
  double range[2] = {0, 1};
  if (curve) curve->getEndParams(range);
  if ((range[1] - range[0]) / NUM_STEPS <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "Curve or edge is too short for dbgCheckCurveSurfDist.");
  DistanceGauge gauge(*surface);
  for (int i = 0; i <= NUM_STEPS; ++i) {
    double const t = std::lerp(range[0], range[1], double(i) / NUM_STEPS);
    double pnt[3];
    if (curve)
      curve->evaluate(false, t, pnt);
    else if (edge->evalxyz(t, pnt, nullptr, nullptr))
      return ERR_FAILURE;
    gauge.add(pnt);
  }
  if (maxDist) *maxDist = gauge.getMax();
  if (warn && gauge.getMax() > tols->getVertexEps()) A_WARN(8, "The curve or edge does not lie on the surface.");
  if (!edge) return ERR_SUCCESS;

  double polylineDist = 0;
  if (Err const err = measurePolyline(*edge, *surface, &polylineDist)) return err;
  if (maxPolylineDist) *maxPolylineDist = polylineDist;
  // The chords cut corners that the curve itself follows, so they are allowed ten times the
  // tolerance.
  if (warn && polylineDist > 10 * tols->getVertexEps())
    A_WARN(8, "The edge's does not lie within tessellation tolerance of the surface.");
  return ERR_SUCCESS;
}

namespace {

// What a surface turns about, if anything: a plane about each of its normals.
struct Axis {
  XYZ pnt, dir;
  int profileType = -1;  // 0 plane, else the kind of curve that turns; -1: no axis
};

Err readAxis(Surface const& surface, Axis* axis) {
  auto const readAxial = [&](AxialSurface const* axial, int profileType) {
    if (axial) *axis = {axial->getCenter(), axial->getAxis(), profileType};
  };
  switch (surface.surfaceType()) {
    case SURF_TYPE_PLANE:
      if (auto const* plane = surfaceCast<Plane>(&surface)) *axis = {plane->getOrigin(), plane->getNorm(), 0};
      break;
    case SURF_TYPE_CYLSURF:
      readAxial(surfaceCast<CylSurf>(&surface), 1);
      break;
    case SURF_TYPE_CONESURF:
      readAxial(surfaceCast<ConeSurf>(&surface), 1);
      break;
    case SURF_TYPE_SURFREV:
      if (auto const* revolved = surfaceCast<SurfRev>(&surface)) readAxial(revolved, revolved->getProfileCurveType());
      break;
    default:
      return ERR_NOT_APPLICABLE;
  }
  // The type is still -1 if a cast failed, as each successful read sets it.
  if (axis->profileType >= 0) return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 5, "surfType() lied.");
}

// Whether a trace that doesn't return to its start stays at one v on both surfaces.
bool runsAlongParallels(EdgePnt const& first, EdgePnt const& last) {
  bool isParallel = true;
  for (int side = 0; side < 2; ++side) {
    bool const keepsV = almostEqual(first[side][1], last[side][1]);
    // Equal u and v at both ends on either surface mean that the trace closes there, and two equal
    // ends say nothing about the way between. A trace from (0, 2) to (3, 2) on both surfaces
    // passes; one that ends at v = 2.5 on either does not.
    if (keepsV && almostEqual(first[side][0], last[side][0])) return false;
    isParallel = isParallel && keepsV;
  }
  return isParallel;
}

}

bool intCrvIs3DArc(Surface const* s1, Surface const* s2, Arr<EdgePnt> const& pnts) {
  constexpr int PLANE = 0, ARC = 2;
  if (!s1 || !s2) return A_FAIL(false, 5, "Invalid input for intCrvIs3DArc.");
  Axis a, b;
  // Surfaces without a known axis can't be judged and count as no circle. Two planes meet in a
  // line at best.
  if (readAxis(*s1, &a) || readAxis(*s2, &b) || (a.profileType == PLANE && b.profileType == PLANE)) return false;
  if (vecsAreParallel(a.dir, b.dir)) {
    if (linePntDist(b.pnt, a.pnt, a.dir) > TessEpsCntrl().getVertexEps()) return false;
    if (a.profileType == PLANE || b.profileType == PLANE || (a.profileType == ARC && b.profileType == ARC)) return true;
    return !pnts.empty() && runsAlongParallels(pnts.front(), pnts.back());
  }
  // A plane through the axis cuts the profile out.
  if (!vecsAreOrthogonal(a.dir, b.dir) || (a.profileType != PLANE && b.profileType != PLANE)) return false;
  Axis const &plane = a.profileType == PLANE ? a : b, &round = a.profileType == PLANE ? b : a;
  // The plane contains the axis if its normal is square both to the axis and to the way from its
  // origin to a point of the axis. A way of no length has no direction to test, but then that
  // point is in the plane already.
  XYZ const way = round.pnt - plane.pnt;
  return round.profileType == ARC && (vecIsNull(way) || vecsAreOrthogonal(way, plane.dir));
}
