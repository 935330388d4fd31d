/*
 * Implements a circular arc whose raw parameter is the angle from m_x towards m_y. Evaluation and
 * boxes go through a CircularMotion that getMotion builds afresh from centre, axes and radius, so
 * no derived data can go stale. The normal isn't stored either but follows from the axes as m_x ×
 * m_y. The code relies on the axes staying unit and orthogonal, which is why they are set through
 * the functions for orthonormal frames or merely negated.
 */
#include "pictor/curves/analytic/GArc.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/CircularMotion.h"

A_CLASS(GArc, ADDTable{alignof(GArc),
                       0,
                       {A_FIELD(GArc, m_center), A_FIELD(GArc, m_x), A_FIELD(GArc, m_y), A_FIELD(GArc, m_radius)}})

GArc::GArc(int tag) : GCurve(tag) {}

// The normal leads, so xVec is bent into the plane across it. With normal (0, 0, 1) and xVec (1,
// 0, 1) m_x becomes (1, 0, 0) and m_y (0, 1, 0). Without a normal z serves.
GArc::GArc(double const* centre, double const* normal, double const* xVec, double radius, int tag) : GCurve(tag) {
  double z[3] = {0, 0, 1};
  initOrthonormal(normal, xVec, z, m_x);
  vecCross(z, m_x, m_y);
  setCenter(centre);
  setRadius(radius);
}

GArc::GArc(double const* centre, double radius, double const* x, double const* y, double const* range, int tag)
    : GCurve(tag) {
  initOrthonormal(x, y, m_x, m_y);
  setCenter(centre);
  setRadius(radius);
  boundCurve(range);
}

void GArc::getVecs(double* x, double* y, double* normal, double* centre) const {
  if (x) std::copy_n(m_x, 3, x);
  if (y) std::copy_n(m_y, 3, y);
  if (normal) vecCross(m_x, m_y, normal);
  if (centre) std::copy_n(m_center, 3, centre);
}

// Everything is checked before the first change, so an error leaves the arc as it was. A null
// centre keeps the present one.
Err GArc::setVecs(double const* x, double const* y, double const* centre) {
  if (!x || !y || !XYZ(x).isFinite() || !XYZ(y).isFinite() || (centre && !XYZ(centre).isFinite()))
    return ERR_BAD_ARGUMENTS;
  if (Err const err = setOrthonormal(x, y, m_x, m_y)) return err;
  setCenter(centre);
  return ERR_SUCCESS;
}

// A null or non-finite centre is ignored without a report, and the former one stays.
void GArc::setCenter(double const* centre) {
  if (centre && XYZ(centre).isFinite()) std::copy_n(centre, 3, m_center);
}

void GArc::setRadius(double radius) {
  if (std::isfinite(radius)) m_radius = checkedRadius(radius);
}

// The rise stays zero from the initialiser, which makes the motion a plain circle.
CircularMotion GArc::getMotion() const {
  CircularMotion motion = {};
  std::copy_n(m_center, 3, motion.centre);
  vecScale(m_x, m_radius, motion.a);
  vecScale(m_y, m_radius, motion.b);
  return motion;
}

Owner<GArc> GArc::copy() const { return Owner<GArc>(copyVirtual()); }

GArc* GArc::copyVirtual() const { return new GArc(*this); }

int GArc::curveType() const { return GCT_ARC; }

bool GArc::isParamCyclic(double* period) const {
  if (period) *period = TWO_PI;
  return true;
}

void GArc::evaluate(bool normalized, double t, double* P, double* D1, double* D2, double* unitTangent) const {
  double const scale = toRawParam(normalized, &t);
  double const cosine = std::cos(t), sine = std::sin(t);
  getMotion().evaluate(t, cosine, sine, scale, P, D1, D2);
  // The tangent comes from the axes, not from D1, so neither the radius nor the scale of a
  // normalized parameter affects its length. An arc of radius 0 has no direction and gets a zero
  // vector.
  if (!unitTangent) return;
  if (m_radius > 0) {
    vecLinCom(-sine, m_x, cosine, m_y, unitTangent);
  } else {
    vecZero(unitTangent);
  }
}

Err GArc::evaluateThirdDerivative(bool normalized, double t, double* d3) const {
  if (!d3 || !std::isfinite(t)) return ERR_BAD_ARGUMENTS;
  double const scale = toRawParam(normalized, &t);
  getMotion().evaluateThirdDerivative(t, scale, d3);
  return ERR_SUCCESS;
}

// By the raw parameter each derivative of a circle is as long as the radius, so the order doesn't
// matter.
double GArc::getDerivBound(int) const { return m_radius; }

double GArc::getTurning(double t0, double t1) const { return t1 - t0; }

// Only the components along the axes count; the height above the plane drops out. For a unit frame
// at the origin and radius 2 the point (0, 5, 3) gives the angle atan2(5, 0), a quarter turn.
Err GArc::projectPoint(double const* pnt, double* foot, double* t, bool normalized, double* dist, bool* inside,
                       bool) const {
  if (!pnt || !XYZ(pnt).isFinite()) return ERR_BAD_ARGUMENTS;
  double fromCentre[3];
  vecSub(pnt, m_center, fromCentre);
  double const x = vecDot(fromCentre, m_x), y = vecDot(fromCentre, m_y);
  // From the axis, or for an arc that is a point, no angle is nearer than another. The start
  // serves as the answer, and the foot is still written before ERR_SINGULAR is returned.
  bool const equallyFar = m_radius <= DOUBLE_EPS || isAtCentre(x, y);
  double param = equallyFar ? getEndParam(0) : std::atan2(y, x);
  adjustParamForPeriodicities(&param);
  writeFoot(pnt, param, foot, t, normalized, dist, inside);
  return equallyFar ? ERR_SINGULAR : ERR_SUCCESS;
}

Err GArc::move(double const* vec) {
  if (!vec || !XYZ(vec).isFinite()) return ERR_BAD_ARGUMENTS;
  vecAdd(m_center, vec, m_center);
  return ERR_SUCCESS;
}

// Both axes are carried along, so a point keeps its raw parameter, even in a mirror; that is why
// it isn't asked whether the map mirrors.
Err GArc::transform(Trf const& trf, TrfParam* oldToNew) {
  double scale;
  if (transformCircle(trf, m_center, m_x, m_y, &scale)) return ERR_FAILURE;
  m_radius *= scale;
  if (oldToNew) *oldToNew = TrfParam();
  return ERR_SUCCESS;
}

// With m_y reversed the point that was at t is at -t, hence the negated parameters. The normal
// turns over too.
void GArc::flip(TrfParam* oldToNew) {
  vecScale(m_y, -1, m_y);
  negateParams(oldToNew);
}

// The sense decides whether the radius grows: radius 3 and distance 2 give 5 for sense 1 and 1 for
// sense -1. Distance 4 with sense -1 would give -1, which is ERR_SINGULAR. A distance of 0 needs
// no normal and copies even an arc of radius 0.
Owner<GCurve> GArc::offset(double dist, double const* normal, Err* err) const {
  double ownNormal[3];
  vecCross(m_x, m_y, ownNormal);
  int const sense = dist == 0 ? 1 : normal ? vecsAreParallel(normal, ownNormal) : 0;
  double const radius = m_radius + sense * dist;
  Err const result = !sense || !std::isfinite(radius)    ? ERR_BAD_ARGUMENTS
                     : dist != 0 && radius <= DOUBLE_EPS ? ERR_SINGULAR
                                                         : ERR_SUCCESS;
  if (err) *err = result;
  if (result) return nullptr;
  Owner<GArc> moved = copy();
  moved->m_radius = radius;
  return moved;
}

double GArc::approxLength(double const range[2], bool* exact) const {
  if (exact) *exact = true;
  return m_radius * getRangeLength(range);
}

Err GArc::computeSegmentBBox(double t0, double t1, double* min, double* max) const {
  if (!min || !max || !std::isfinite(t0) || !std::isfinite(t1)) return ERR_BAD_ARGUMENTS;
  getMotion().getBox(t0, t1, min, max);
  return ERR_SUCCESS;
}

// The frame starts at the start point of the arc, not at its centre, so its origin lies on the
// curve. An arc that has shrunk to a point spans dimension 0.
Err GArc::findAffineSpan(AffineSpan* span) const {
  if (!span) return ERR_BAD_ARGUMENTS;
  XYZ start, normal;
  getEnd(0, start);
  getVecs(nullptr, nullptr, normal, nullptr);
  span->m_dimension = m_radius > DOUBLE_EPS ? 2 : 0;
  span->m_frame = Frame(start, m_x, m_y, normal);
  return ERR_SUCCESS;
}
