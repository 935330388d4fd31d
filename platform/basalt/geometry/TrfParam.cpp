/*
 * Fits, chains, inverts and compares maps of one parameter, x to scale * x + shift.
 */
#include "basalt/geometry/TrfParam.h"

void TrfParam::getVectors(double* scale, double* shift) const {
  if (scale) *scale = m_scale;
  if (shift) *shift = m_shift;
}

Err TrfParam::setFromSpanningPoints(double const from[2], double const to[2]) {
  double const span = from[1] - from[0];
  if (!(std::fabs(span) > DOUBLE_EPS)) return ERR_SINGULAR;
  double const scale = (to[1] - to[0]) / span;
  // Spans 2 to 4 and 11 to 21 give scale 5 and shift 11 - 5 * 2 = 1.
  setVectors(scale, to[0] - scale * from[0]);
  return ERR_SUCCESS;
}

TrfParam* TrfParam::concatTrfParam(TrfParam const& a, TrfParam const& b, TrfParam* out) {
  *out = TrfParam(a.m_scale * b.m_scale, a.transformPoint(b.m_shift));
  return out;
}

Err TrfParam::invert() {
  if (!(std::fabs(m_scale) > DOUBLE_EPS)) return ERR_SINGULAR;
  // Solves y = scale * x + shift for x: scale 2 and shift 6 become 0.5 and -3.
  setVectors(1 / m_scale, -m_shift / m_scale);
  return ERR_SUCCESS;
}

bool TrfParam::isIdentity(double tol) const { return std::fabs(m_scale - 1) <= tol && std::fabs(m_shift) <= tol; }

bool trfParamsAreAlmostEqual(TrfParam const& a, TrfParam const& b) {
  return std::fabs(a.m_scale - b.m_scale) <= DOUBLE_EPS && std::fabs(a.m_shift - b.m_shift) <= DOUBLE_EPS;
}
