/*
 * Keeps a box of two parameters, grows it and answers questions about it. An unset box is stored
 * inverted, low corner above high, so the first point becomes both corners through the same
 * minimum and maximum as later points. Growing by a list or another box goes point by point
 * through updateEnvelopeForPnt.
 */
#include "basalt/geometry/Envelope.h"

#include "basalt/Debug.h"
#include "basalt/Objects.h"
#include "basalt/planar/VecArithmetic2d.h"

A_VALUE_CLASS(Envelope, ADDTable{8, 0, {A_FIELD(Envelope, m_corners)}})

void Envelope::unsetCorners(double c[2][2]) {
  c[0][0] = c[0][1] = UNSET_DOUBLE;
  c[1][0] = c[1][1] = -UNSET_DOUBLE;
}

void Envelope::set(double const lo[2], double const hi[2]) {
  double corners[2][2];
  for (int i = 0; i < 2; ++i) {
    bool const isUnset = lo[i] == UNSET_DOUBLE && hi[i] == -UNSET_DOUBLE;
    // Caught before the sorting below, which would put the inverted corners in order as a box that
    // counts as set.
    if (isUnset || !std::isfinite(lo[i]) || !std::isfinite(hi[i])) return unset();
    corners[0][i] = std::min(lo[i], hi[i]);
    corners[1][i] = std::max(lo[i], hi[i]);
  }
  std::copy(&corners[0][0], &corners[0][0] + 4, &m_corners[0][0]);
}

Err Envelope::getCorners(double lo[2], double hi[2]) const {
  for (int i = 0; i < 2; ++i) {
    if (lo) lo[i] = m_corners[0][i];
    if (hi) hi[i] = m_corners[1][i];
  }
  return isSet() ? ERR_SUCCESS : ERR_FAILURE;
}

void Envelope::getCorner(int k, double uv[2]) const {
  // Wraps k, so 4 is corner 0 again and -1 is corner 3.
  int const around = k & 3;
  uv[0] = m_corners[around == 1 || around == 2][0];
  uv[1] = m_corners[around >= 2][1];
}

Err Envelope::getCenter(double uv[2]) const {
  if (!isSet()) return ERR_FAILURE;
  vecLinCom2d(0.5, m_corners[0], 0.5, m_corners[1], uv);
  return ERR_SUCCESS;
}

Err Envelope::getDimensions(double d[2]) const {
  if (!isSet()) return ERR_FAILURE;
  vecSub2d(m_corners[1], m_corners[0], d);
  return ERR_SUCCESS;
}

bool Envelope::updateEnvelopeForPnts(Arr<double[2]> const& uvs) {
  bool grew = false;
  // With || in place of |= the remaining points would be skipped once the box grew.
  for (auto const& uv : uvs) grew |= updateEnvelopeForPnt(uv);
  return grew;
}

bool Envelope::updateEnvelopeForEnv(Envelope const& o) {
  if (!o.isSet()) return false;
  bool const grewLow = updateEnvelopeForPnt(o.m_corners[0]);
  bool const grewHigh = updateEnvelopeForPnt(o.m_corners[1]);
  return grewLow || grewHigh;
}

double Envelope::excessLength(double const uv[2], double const metric[2][2]) const {
  double excess[2];
  // Needs a set box, since clamp requires low <= high; pntInside checks that first.
  for (int i = 0; i < 2; ++i) excess[i] = uv[i] - std::clamp(uv[i], m_corners[0][i], m_corners[1][i]);
  return vecLength2d(excess, metric);
}

bool Envelope::intersect(Envelope const& o, double tol, bool) const {
  if (!isSet() || !o.isSet()) return false;
  for (int i = 0; i < 2; ++i) {
    // The tolerance applies to each parameter by itself: 0..1 and 1.5..2 meet at tol 0.5, as 1.5 -
    // 0.5 is not above 1.
    if (m_corners[0][i] - tol > o.m_corners[1][i] || o.m_corners[0][i] - tol > m_corners[1][i]) return false;
  }
  return true;
}

Err Envelope::inflate(double factor, int direction) {
  double extents[2];
  if (getDimensions(extents)) return ERR_FAILURE;
  if (!(factor >= 0 && std::isfinite(factor)) || direction < -1 || direction > 1) return ERR_BAD_ARGUMENTS;
  for (int i = 0; i < 2; ++i) {
    if (direction >= 0 && direction != i) continue;
    bool const isFlat = extents[i] < DOUBLE_EPS;
    double const scaled = isFlat ? extents[1 - i] : extents[i];
    // Width 4 at factor 1.5 gains 1 on each side. A flat width beside a height of 10 gains about 1
    // at factor 1.2, and a point gains 0.5 at factor 1.5.
    double margin = scaled < DOUBLE_EPS ? factor - 1 : scaled * (factor - 1) / 2;
    // A factor below 1 would otherwise push the sides of a flat box past each other.
    if (isFlat) margin = std::max(margin, 0.0);
    m_corners[0][i] -= margin;
    m_corners[1][i] += margin;
  }
  return ERR_SUCCESS;
}

void Envelope::dump(ADumpContext& context) const {
  if (!isSet()) return context.printf("unset envelope\n");
  context.printf("envelope (%.17g, %.17g) to (%.17g, %.17g)\n", m_corners[0][0], m_corners[0][1], m_corners[1][0],
                 m_corners[1][1]);
}
