/*
 * Builds, applies, joins, inverts and classifies affine maps of the parameter plane, held as the
 * images of the two axes plus a shift. setVectors, concatTrfUV and invert put the new map together
 * in a local and assign it last, so arguments that lie inside the target are read before they
 * change. A map or point that can't be computed is reported by an error and stays as it was.
 */
#include "basalt/geometry/TrfUV.h"

#include "basalt/geometry/TrfParam.h"

namespace {

constexpr double SINGULAR_DETERMINANT = 1e-12;  // against the product of the lengths of both vectors

}

void TrfUV::setVectors(double const u[2], double const v[2], double const t[2]) {
  TrfUV changed;
  changed.m_u = u;
  changed.m_v = v;
  if (t) changed.m_t = t;
  *this = changed;
}

void TrfUV::getVectors(double* u, double* v, double* t) const {
  for (int i = 0; i < 2; ++i) {
    if (u) u[i] = m_u[i];
    if (v) v[i] = m_v[i];
    if (t) t[i] = m_t[i];
  }
}

Err TrfUV::setFromTrfParams(TrfParam const& u, TrfParam const& v, bool swap) {
  if (!(std::fabs(u.m_scale) > DOUBLE_EPS && std::fabs(v.m_scale) > DOUBLE_EPS)) return ERR_SINGULAR;
  // With `swap`, scales 2 and 5 and shifts 3 and 7 give m_u = (0, 2), m_v = (5, 0), m_t = (7, 3),
  // so (1, 1) goes to (12, 5).
  int const uGoesTo = swap ? 1 : 0, vGoesTo = 1 - uGoesTo;
  m_u = m_v = UV();
  m_u[uGoesTo] = u.m_scale;
  m_v[vGoesTo] = v.m_scale;
  m_t[uGoesTo] = u.m_shift;
  m_t[vGoesTo] = v.m_shift;
  return ERR_SUCCESS;
}

Err TrfUV::transformPoint(double uv[2]) const {
  UV const image = m_u * uv[0] + m_v * uv[1] + m_t;
  if (!std::isfinite(image.u) || !std::isfinite(image.v)) return ERR_FAILURE;
  uv[0] = image.u;
  uv[1] = image.v;
  return ERR_SUCCESS;
}

TrfUV* TrfUV::concatTrfUV(TrfUV const& a, TrfUV const& b, TrfUV* out) {
  TrfUV product = b;
  a.transformVector(product.m_u);
  a.transformVector(product.m_v);
  a.transformVector(product.m_t);
  product.m_t = product.m_t + a.m_t;
  *out = product;
  return out;
}

Err TrfUV::invert() {
  double const det = determinant();
  double const size = vecLength2d(m_u) * vecLength2d(m_v);
  // Measured against the lengths, so a uniform scale of 1e-8 still inverts. The negated comparison
  // also turns away NaN and a vector of length 0.
  if (!(std::fabs(det) > SINGULAR_DETERMINANT * size) || !std::isfinite(det)) return ERR_SINGULAR;
  TrfUV inverse;
  inverse.m_u = UV(m_v.v / det, -m_u.v / det);
  inverse.m_v = UV(-m_v.u / det, m_u.u / det);
  // The shift of the inverse is -t taken through the inverse axes, which must therefore be set
  // first.
  inverse.m_t = m_t * -1;
  inverse.transformVector(inverse.m_t);
  *this = inverse;
  return ERR_SUCCESS;
}

bool TrfUV::isIdentity(double tol) const {
  return isTranslation(tol) && std::fabs(m_t.u) <= tol && std::fabs(m_t.v) <= tol;
}

bool TrfUV::isTranslation(double tol) const {
  return std::fabs(m_u.u - 1) <= tol && std::fabs(m_u.v) <= tol && std::fabs(m_v.u) <= tol &&
         std::fabs(m_v.v - 1) <= tol;
}

// Both tolerances grow with the scale; a map with two zero vectors passes with scale 0.
bool TrfUV::isConformal(double* scale) const {
  double const u = vecLength2d(m_u), v = vecLength2d(m_v), s = (u + v) / 2;
  if (!std::isfinite(s) || std::fabs(u - v) > 2 * DOUBLE_EPS * s) return false;
  if (std::fabs(vecDot2d(m_u, m_v)) > DOUBLE_EPS * s * s) return false;
  if (scale) *scale = s;
  return true;
}
