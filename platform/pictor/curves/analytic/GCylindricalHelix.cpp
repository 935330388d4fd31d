/*
 * Builds, evaluates and measures helices, with the angle in radians as the raw parameter. The
 * longer factories reduce their input to a base, two directions and angles and end in the first
 * one, which checks them and sets up unit vectors with axis = x × y; flip and transform keep that
 * relation. Evaluation and boxes go through a CircularMotion built afresh from the fields, so
 * nothing cached goes stale after a change. Projection and the search range near a line work on
 * the fields directly.
 */
#include "pictor/curves/analytic/GCylindricalHelix.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/CurveFollower.h"
#include "pictor/curves/analytic/CircularMotion.h"
#include "pictor/curves/splines/GHermiteSpline.h"

A_CLASS(GCylindricalHelix, ADDTable{alignof(GCylindricalHelix),
                                    0,
                                    {A_FIELD(GCylindricalHelix, m_base), A_FIELD(GCylindricalHelix, m_x),
                                     A_FIELD(GCylindricalHelix, m_y), A_FIELD(GCylindricalHelix, m_axis),
                                     A_FIELD(GCylindricalHelix, m_radius), A_FIELD(GCylindricalHelix, m_rise)}})

GCylindricalHelix::GCylindricalHelix(int tag) : GCurve(tag) {}

// Angles 3 to 1 are first bound as 1 to 3; flip then makes them -3 to -1 and reverses y and the
// axis, so that the curve still starts where angle 3 was.
Owner<GCylindricalHelix> GCylindricalHelix::create(double const* base, double const* xDir, double const* axis,
                                                   double radius, double rise, double angle0, double angle1) {
  double z[3], x[3];
  if (!base || !xDir || !axis || !XYZ(base).isFinite() || vecUnit(axis, z) || vecUnit(xDir, x)) return nullptr;
  if (setOrthonormal(z, x, z, x)) return nullptr;
  if (!std::isfinite(radius) || radius < -DOUBLE_EPS || !std::isfinite(rise)) return nullptr;
  if (!std::isfinite(angle0) || !std::isfinite(angle1) || std::fabs(angle1 - angle0) <= DOUBLE_EPS) return nullptr;

  Owner<GCylindricalHelix> helix(new GCylindricalHelix);
  std::copy_n(base, 3, helix->m_base);
  std::copy_n(x, 3, helix->m_x);
  std::copy_n(z, 3, helix->m_axis);
  vecCross(z, x, helix->m_y);
  // The check above lets a radius down to -DOUBLE_EPS pass; it is stored as 0.
  helix->m_radius = std::max(radius, 0.0);
  helix->m_rise = rise;
  helix->boundCurve(std::min(angle0, angle1), std::max(angle0, angle1));
  if (angle1 < angle0) helix->flip();
  return helix;
}

Owner<GCylindricalHelix> GCylindricalHelix::create(double radius, double angle0, double angle1, double heightOffset,
                                                   double rise, Trf const& frame) {
  bool mirrors = false;
  double scale = 0;
  // Radius and rise are used as given, hence the scale of 1. Under a mirror, axis × x would point
  // against the image of the frame's y.
  if (!frame.isConformal(&mirrors, &scale) || mirrors || !almostEqual(scale, 1)) return nullptr;
  double x[3], axis[3], base[3];
  frame.transformVector(vecGetBasis(0), x);
  frame.transformVector(vecGetBasis(2), axis);
  vecLinCom(1, frame.t, heightOffset, axis, base);
  return create(base, x, axis, radius, rise, angle0, angle1);
}

Owner<GCylindricalHelix> GCylindricalHelix::create(double const* axisBase, double const* axisDir,
                                                   double const* pntOnHelix, double rise) {
  double axis[3];
  if (!axisBase || !axisDir || !pntOnHelix || !XYZ(pntOnHelix).isFinite() || vecUnit(axisDir, axis)) return nullptr;
  double foot[3], radial[3];
  projectOnLine(pntOnHelix, axisBase, axis, foot);
  vecSub(pntOnHelix, foot, radial);
  // A point on the axis leaves radial zero, which create refuses as xDir. The full turn merely
  // satisfies the check for an empty range and is dropped right after.
  Owner<GCylindricalHelix> helix = create(foot, radial, axis, vecLength(radial), rise, 0, TWO_PI);
  if (helix) helix->unBoundCurve();
  return helix;
}

void GCylindricalHelix::getVecs(double* x, double* y, double* axis, double* base) const {
  if (x) std::copy_n(m_x, 3, x);
  if (y) std::copy_n(m_y, 3, y);
  if (axis) std::copy_n(m_axis, 3, axis);
  if (base) std::copy_n(m_base, 3, base);
}

// A rise of -0.5 over two turns, 4π, gives a height of 2π.
Err GCylindricalHelix::computeHeight(double* height) const {
  if (!height) return ERR_BAD_ARGUMENTS;
  if (!m_bound) return ERR_FAILURE;
  *height = std::fabs(m_rise * (m_params[1] - m_params[0]));
  return ERR_SUCCESS;
}

Owner<GHermiteSpline> GCylindricalHelix::approximateByHermite(TessEpsCntrl const& tols) const {
  if (!m_bound) return nullptr;
  CurveFollower angleByAngle(*this, m_params, 1, &tols);
  Owner<GHermiteSpline> spline(new GHermiteSpline(getTag()));
  return spline->approximateFcn(angleByAngle) ? nullptr : std::move(spline);
}

CircularMotion GCylindricalHelix::getMotion() const {
  CircularMotion motion;
  std::copy_n(m_base, 3, motion.centre);
  vecScale(m_x, m_radius, motion.a);
  vecScale(m_y, m_radius, motion.b);
  vecScale(m_axis, m_rise, motion.rise);
  return motion;
}

Owner<GCylindricalHelix> GCylindricalHelix::copy() const { return Owner<GCylindricalHelix>(copyVirtual()); }

GCylindricalHelix* GCylindricalHelix::copyVirtual() const { return new GCylindricalHelix(*this); }

int GCylindricalHelix::curveType() const { return GCT_HELIX; }

bool GCylindricalHelix::isParamCyclic(double* period) const {
  if (period) *period = 0;
  return false;
}

void GCylindricalHelix::evaluate(bool normalized, double t, double* P, double* D1, double* D2,
                                 double* unitTangent) const {
  double const scale = toRawParam(normalized, &t);
  CircularMotion const motion = getMotion();
  motion.evaluate(t, scale, P, D1, D2);
  if (!unitTangent) return;
  // Here t is already raw. Scale 1 keeps the length of the normalized range out of the tangent,
  // which is zero when radius and rise both vanish.
  motion.evaluate(t, 1, nullptr, unitTangent, nullptr);
  if (vecUnit(unitTangent)) vecZero(unitTangent);
}

Err GCylindricalHelix::evaluateThirdDerivative(bool normalized, double t, double* d3) const {
  if (!d3 || !std::isfinite(t)) return ERR_BAD_ARGUMENTS;
  double const scale = toRawParam(normalized, &t);
  getMotion().evaluateThirdDerivative(t, scale, d3);
  return ERR_SUCCESS;
}

// The linear rise drops out from the second derivative on. With r = 3 and h = 4 the bound is 5 for
// the first order and 3 above it.
double GCylindricalHelix::getDerivBound(int order) const {
  return order == 1 ? std::hypot(m_radius, m_rise) : m_radius;
}

// Angle through which the tangent turns, signed like t1 - t0. The tangent keeps its slope to the
// axis, so for r = 3 and h = 4 it turns by only 0.6 per radian.
double GCylindricalHelix::getTurning(double t0, double t1) const {
  double const speed = std::hypot(m_radius, m_rise);
  return speed > 0 ? (t1 - t0) * m_radius / speed : 0;
}

Err GCylindricalHelix::projectPoint(double const* pnt, double* foot, double* t, bool normalized, double* dist,
                                    bool* inside, bool) const {
  if (!pnt || !XYZ(pnt).isFinite()) return ERR_BAD_ARGUMENTS;
  double fromBase[3];
  vecSub(pnt, m_base, fromBase);
  double const x = vecDot(fromBase, m_x), y = vecDot(fromBase, m_y), z = vecDot(fromBase, m_axis);
  bool const flat = std::fabs(m_rise) <= DOUBLE_EPS, thin = m_radius <= DOUBLE_EPS || isAtCentre(x, y);
  // The parameter around which the turn is chosen: where the helix reaches the height of the point
  // or, without a rise, the middle of the bounds, as height then tells nothing and can't be
  // divided by.
  double const level = flat ? (m_params[0] + m_params[1]) / 2 : z / m_rise;

  Err result = ERR_SUCCESS;
  double param = level;
  // Here the angle has no effect on the distance, so height alone decides. Without a rise, all
  // parameters are equally near: the start is taken, and a foot is still written along with
  // ERR_SINGULAR.
  if (thin) {
    if (flat) {
      result = ERR_SINGULAR;
      param = m_params[0];
    }
  } else {
    // The nearest point stands between the level of the point and the nearest place straight in front of it, at most half
    // a turn away. From there the derivative of the squared distance rises and is concave up to its root, so that
    // Newton's steps never pass it.
    double const front = putInRange(std::atan2(y, x), level, TWO_PI);
    if (flat) {
      param = front;
    } else {
      // Half the derivative of the squared distance is pull sin(away) - stiffness (gap - away).
      // For r = h = 1 and a point at (2, 0, 1) in the helix's own axes, front is 0, level 1, pull
      // 2 and stiffness 1: the steps give 0.333, then about 0.338, where 2 sin(away) = 1 - away.
      double const sense = level < front ? -1 : 1, gap = std::fabs(level - front);
      double const pull = m_radius * std::hypot(x, y), stiffness = m_rise * m_rise;
      double away = 0;
      for (int i = 0; i < 50; ++i) {
        double const slope = pull * std::cos(away) + stiffness;
        double const next = away + (stiffness * (gap - away) - pull * std::sin(away)) / slope;
        // Stops once rounding ends the growth; written as negations, the tests also stop on NaN.
        if (!(slope > 0) || !(next > away)) break;
        away = next;
      }
      param = front + sense * std::min(away, gap);
    }
  }
  writeFoot(pnt, param, foot, t, normalized, dist, inside);
  return result;
}

// Seen along the line, the axis runs past it at some distance and the helix stays within its radius of the axis. So far from
// the place where the axis is nearest, the helix can't be nearer than it is there.
Err GCylindricalHelix::getRangeNearLine(double const* pnt, double const* unitDir, double range[2]) const {
  if (m_bound) return getGeomParamRange(range);
  constexpr double mostTurns = 1e4;  // a line nearly along the axis leaves too many to search
  double way[3], drift[3];
  vecSub(m_base, pnt, way);
  // From here on only the parts across the line count: way leads from the line to the axis, and
  // drift is the sideways motion of the axis per radian.
  vecDecompose(way, unitDir, nullptr, way);
  vecDecompose(m_axis, unitDir, nullptr, drift);
  vecScale(drift, m_rise, drift);
  double const speed = vecLength(drift);
  range[0] = 0;
  range[1] = TWO_PI;
  if (speed <= DOUBLE_EPS) return ERR_SUCCESS;  // all turns are alike

  double const nearest = -vecDot(way, drift) / (speed * speed);
  vecLinCom(1, way, nearest, drift, way);
  // With d the least distance between line and axis, a point at τ from nearest can compete only if
  // hypot(d, speed τ) <= d + 2r. For r = 1, d = 3 and speed 2 this gives τ <= 2, as hypot(3, 4) =
  // 5. The quarter turn is added on top.
  double const reach = HALF_PI + 2 * std::sqrt(m_radius * (m_radius + vecLength(way))) / speed;
  if (reach > mostTurns * TWO_PI) return ERR_FAILURE;
  range[0] = nearest - reach;
  range[1] = nearest + reach;
  return ERR_SUCCESS;
}

Err GCylindricalHelix::move(double const* vec) {
  if (!vec || !XYZ(vec).isFinite()) return ERR_BAD_ARGUMENTS;
  vecAdd(m_base, vec, m_base);
  return ERR_SUCCESS;
}

// Under a mirror x × y points against the image of the old axis, so the rise must change sign too.
// Mirroring z alone keeps x, y and the axis and turns a rise of 1 into -1. Angles and bounds stay.
Err GCylindricalHelix::transform(Trf const& trf, TrfParam* oldToNew) {
  double scale;
  bool mirrors;
  if (transformCircle(trf, m_base, m_x, m_y, &scale, &mirrors)) return ERR_FAILURE;
  vecCross(m_x, m_y, m_axis);
  m_radius *= scale;
  m_rise *= mirrors ? -scale : scale;
  if (oldToNew) *oldToNew = TrfParam();
  return ERR_SUCCESS;
}

// Reversing y and the axis together keeps axis = x × y, and negated parameters then give the same
// points. The rise keeps its sign, since handedness doesn't depend on the direction of travel.
void GCylindricalHelix::flip(TrfParam* oldToNew) {
  vecScale(m_y, -1, m_y);
  vecScale(m_axis, -1, m_axis);
  negateParams(oldToNew);
}

double GCylindricalHelix::approxLength(double const range[2], bool* exact) const {
  if (exact) *exact = true;
  // The speed is constant, so the product is exact up to the cap, which keeps an endless range
  // from exceeding UNSET_DOUBLE.
  return std::min(std::hypot(m_radius, m_rise) * getRangeLength(range), UNSET_DOUBLE);
}

Err GCylindricalHelix::computeSegmentBBox(double t0, double t1, double* min, double* max) const {
  if (!min || !max || !std::isfinite(t0) || !std::isfinite(t1)) return ERR_BAD_ARGUMENTS;
  if (std::fabs(t0) >= UNSET_DOUBLE || std::fabs(t1) >= UNSET_DOUBLE) return ERR_FAILURE;
  getMotion().getBox(t0, t1, min, max);
  return ERR_SUCCESS;
}

Err GCylindricalHelix::findAffineSpan(AffineSpan* span) const {
  if (!span) return ERR_BAD_ARGUMENTS;
  XYZ start;
  getEnd(0, start);
  bool const wide = m_radius > DOUBLE_EPS, high = std::fabs(m_rise) > DOUBLE_EPS;
  // Gives 0 for a point, 1 for a straight line, 2 for a circle and 3 for a true helix.
  span->m_dimension = 2 * wide + high;
  // The direction of a straight one comes first.
  span->m_frame = high && !wide ? Frame(start, m_axis, m_x, m_y) : Frame(start, m_x, m_y, m_axis);
  return ERR_SUCCESS;
}
