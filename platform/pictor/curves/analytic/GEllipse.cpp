#include "pictor/curves/analytic/GEllipse.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/CircularMotion.h"

A_CLASS(GEllipse, ADDTable{alignof(GEllipse),
                           0,
                           {A_FIELD(GEllipse, m_center), A_FIELD(GEllipse, m_x), A_FIELD(GEllipse, m_y),
                            A_FIELD(GEllipse, m_rx), A_FIELD(GEllipse, m_ry)}})

GEllipse::GEllipse(int tag) : GCurve(tag) {}

GEllipse::GEllipse(double const* centre, double rx, double ry, double const* x, double const* y, double const* range,
                   int tag)
    : GCurve(tag) {
  initOrthonormal(x, y, m_x, m_y);
  if (centre && XYZ(centre).isFinite()) std::copy_n(centre, 3, m_center);
  if (std::isfinite(rx)) m_rx = checkedRadius(rx);
  if (std::isfinite(ry)) m_ry = checkedRadius(ry);
  boundCurve(range);
}

GEllipse::GEllipse(double const* centre, double const* axisX, double const* axisY, double const* range, int tag)
    : GEllipse(centre, axisX ? vecLength(axisX) : 0, axisY ? vecLength(axisY) : 0, axisX, axisY, range, tag) {}

void GEllipse::getVecs(double* x, double* y, double* centre) const {
  if (x) std::copy_n(m_x, 3, x);
  if (y) std::copy_n(m_y, 3, y);
  if (centre) std::copy_n(m_center, 3, centre);
}

void GEllipse::getNorm(double* normal) const { vecCross(m_x, m_y, normal); }

void GEllipse::getRadii(double* rx, double* ry) const {
  if (rx) *rx = m_rx;
  if (ry) *ry = m_ry;
}

CircularMotion GEllipse::getMotion() const {
  CircularMotion motion = {};
  std::copy_n(m_center, 3, motion.centre);
  vecScale(m_x, m_rx, motion.a);
  vecScale(m_y, m_ry, motion.b);
  return motion;
}

Owner<GEllipse> GEllipse::copy() const { return Owner<GEllipse>(copyVirtual()); }

GEllipse* GEllipse::copyVirtual() const { return new GEllipse(*this); }

int GEllipse::curveType() const { return GCT_ELLIPSE; }

bool GEllipse::isParamCyclic(double* period) const {
  if (period) *period = TWO_PI;
  return true;
}

void GEllipse::evaluate(bool normalized, double t, double* P, double* D1, double* D2, double* unitTangent) const {
  double const scale = toRawParam(normalized, &t);
  CircularMotion const motion = getMotion();
  motion.evaluate(t, scale, P, D1, D2);
  if (!unitTangent) return;

  double velocity[3], acceleration[3];
  motion.evaluate(t, 1, nullptr, velocity, acceleration);
  if (!vecUnit(velocity, unitTangent)) return;
  // An ellipse without width turns back at its tips: at the end of the bounds the way leads there, elsewhere away.
  int end = -1;
  if (m_bound) isParamWithin(t, &end);
  if (vecUnit(acceleration, unitTangent)) vecZero(unitTangent);
  if (end == 1) vecScale(unitTangent, -1, unitTangent);
}

Err GEllipse::evaluateThirdDerivative(bool normalized, double t, double* d3) const {
  if (!d3 || !std::isfinite(t)) return ERR_BAD_ARGUMENTS;
  double const scale = toRawParam(normalized, &t);
  getMotion().evaluateThirdDerivative(t, scale, d3);
  return ERR_SUCCESS;
}

double GEllipse::getDerivBound(int) const { return std::max(m_rx, m_ry); }

namespace {

// Angle, from 0 to a quarter turn, of the point of an ellipse with radii a >= b that is nearest to (x, y) in the first
// quadrant.
double findNearestAngle(double a, double b, double x, double y) {
  double const excess = (a - b) * (a + b);
  if (b <= 0) return std::acos(std::min(1.0, x / a));
  if (y <= 0) return a * x < excess ? std::acos(a * x / excess) : 0;  // inside the evolute the foot leaves the axis

  // The foot is (a cos, b sin) with cos = a x / (s + excess) and sin = b y / s, for the one positive s that makes these
  // two a unit vector. One over its length is concave in s: Newton's steps from the left never pass the root.
  double s = std::max(b * y, a * x - excess);
  for (int i = 0; i < 50; ++i) {
    double const cosine = a * x / (s + excess), sine = b * y / s;
    double const length = std::hypot(cosine, sine);
    double const slope = cosine * cosine / (s + excess) + sine * sine / s;
    double const next = s + (length - 1) * length * length / slope;
    if (!(next > s)) break;
    s = next;
  }
  return std::atan2(b * y / s, a * x / (s + excess));
}

}

Err GEllipse::projectPoint(double const* pnt, double* foot, double* t, bool normalized, double* dist, bool* inside,
                           bool) const {
  if (!pnt || !XYZ(pnt).isFinite()) return ERR_BAD_ARGUMENTS;
  double fromCentre[3];
  vecSub(pnt, m_center, fromCentre);
  double const x = vecDot(fromCentre, m_x), y = vecDot(fromCentre, m_y);
  double const absX = std::fabs(x), absY = std::fabs(y);

  bool const round = std::fabs(m_rx - m_ry) <= DOUBLE_EPS;
  if (round && (m_rx <= DOUBLE_EPS || isAtCentre(x, y))) {
    writeFoot(pnt, getEndParam(0), foot, t, normalized, dist, inside);
    return ERR_SINGULAR;
  }

  double const angle =
      m_rx > m_ry ? findNearestAngle(m_rx, m_ry, absX, absY) : HALF_PI - findNearestAngle(m_ry, m_rx, absY, absX);
  // On an axis, or on an ellipse without width, the mirror image is as near: the smallest parameter counts.
  double best = UNSET_DOUBLE;
  bool const eitherX = absX == 0 || m_rx == 0, eitherY = absY == 0 || m_ry == 0;
  for (int image = 0; image < 4; ++image) {
    bool const left = image & 1, below = image & 2;
    if ((!eitherX && left != (x < 0)) || (!eitherY && below != (y < 0))) continue;
    double param = left ? PI - angle : angle;
    if (below) param = -param;
    adjustParamForPeriodicities(&param);
    bool const better = isParamWithin(param) == isParamWithin(best) ? param < best : isParamWithin(param);
    if (better) best = param;
  }
  writeFoot(pnt, best, foot, t, normalized, dist, inside);
  return ERR_SUCCESS;
}

Err GEllipse::move(double const* vec) {
  if (!vec || !XYZ(vec).isFinite()) return ERR_BAD_ARGUMENTS;
  vecAdd(m_center, vec, m_center);
  return ERR_SUCCESS;
}

Err GEllipse::transform(Trf const& trf, TrfParam* oldToNew) {
  double scale;
  if (transformCircle(trf, m_center, m_x, m_y, &scale)) return ERR_FAILURE;
  m_rx *= scale;
  m_ry *= scale;
  if (oldToNew) *oldToNew = TrfParam();
  return ERR_SUCCESS;
}

void GEllipse::flip(TrfParam* oldToNew) {
  vecScale(m_y, -1, m_y);
  negateParams(oldToNew);
}

// Length of an ellipse with the radii a and b from angle 0 to t.
static double lengthFromAxis(double a, double b, double t) {
  if (b < a) {
    // The integral counts from the end of the short axis.
    return lengthFromAxis(b, a, t - HALF_PI) + lengthFromAxis(b, a, HALF_PI);
  }
  if (b <= 0) return 0;
  double const ratio = a / b, modulus = std::sqrt((1 - ratio) * (1 + ratio));
  double const halfTurns = std::round(t / PI), rest = t - halfTurns * PI;
  double const partial = modulus < 1 ? std::ellint_2(modulus, rest) : std::sin(rest);
  return b * (2 * halfTurns * std::comp_ellint_2(modulus) + partial);
}

double GEllipse::approxLength(double const range[2], bool* exact) const {
  if (exact) *exact = false;
  double ends[2];
  if (range) {
    std::copy_n(range, 2, ends);
  } else {
    getEndParams(ends);
  }
  return std::fabs(lengthFromAxis(m_rx, m_ry, ends[1]) - lengthFromAxis(m_rx, m_ry, ends[0]));
}

double GEllipse::lengthSlowlyComputed(double const range[2], double) const { return approxLength(range); }

Err GEllipse::computeSegmentBBox(double t0, double t1, double* min, double* max) const {
  if (!min || !max || !std::isfinite(t0) || !std::isfinite(t1)) return ERR_BAD_ARGUMENTS;
  getMotion().getBox(t0, t1, min, max);
  return ERR_SUCCESS;
}

Err GEllipse::findAffineSpan(AffineSpan* span) const {
  if (!span) return ERR_BAD_ARGUMENTS;
  XYZ start, normal;
  getEnd(0, start);
  getNorm(normal);
  bool const wide = m_rx > DOUBLE_EPS, high = m_ry > DOUBLE_EPS;
  span->m_dimension = wide + high;
  // The direction of a straight one comes first.
  span->m_frame = high && !wide ? Frame(start, m_y, -XYZ(m_x), normal) : Frame(start, m_x, m_y, normal);
  return ERR_SUCCESS;
}

Err GEllipse::findSingularitiesAndSelfIntersections(bool* singular, bool* selfIntersects, Arr<double>* params) const {
  Err const err = GCurve::findSingularitiesAndSelfIntersections(singular, selfIntersects, params);
  if (err || std::min(m_rx, m_ry) > DOUBLE_EPS) return err;

  // Without width it turns back at the tips of the long axis, and a tip inside the range makes it cover itself.
  double range[2];
  getEndParams(range);
  double const tip = m_rx > m_ry ? 0 : HALF_PI;
  for (double t = tip + PI * std::ceil((range[0] - DOUBLE_EPS - tip) / PI); t <= range[1] + DOUBLE_EPS; t += PI) {
    bool const inner = t > range[0] + DOUBLE_EPS && t < range[1] - DOUBLE_EPS;
    if (singular) *singular = true;
    if (selfIntersects && inner) *selfIntersects = true;
    if (params) params->append(t);
  }
  return ERR_SUCCESS;
}
