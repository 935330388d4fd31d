// Affine transforms of the parameter plane.
#pragma once

#include "basalt/geometry/UV.h"

class TrfParam;

// (u, v) -> u m_u + v m_v + m_t. The identity at first.
class TrfUV {
 public:
  UV m_u = {1, 0}, m_v = {0, 1}, m_t;

  // Any type is the identity.
  TrfUV(int = 1) {}

  void identity() { *this = TrfUV(); }
  void assign(TrfUV const& o) { *this = o; }
  void setVectors(double const u[2], double const v[2], double const t[2] = nullptr);
  void getVectors(double* u, double* v, double* t) const;
  // One map for each coordinate, (u, v) -> (u(u), v(v)); with `swap` (v(v), u(u)). A scale of 0: ERR_SINGULAR.
  Err setFromTrfParams(TrfParam const& u, TrfParam const& v, bool swap = false);

  // ERR_FAILURE, and the point as it was, when the image is not finite.
  Err transformPoint(double uv[2]) const;
  void transformVector(double uv[2]) const { vecLinCom2d(uv[0], m_u, uv[1], m_v, uv); }

  // b is applied first; out may be a or b and is returned.
  static TrfUV* concatTrfUV(TrfUV const& a, TrfUV const& b, TrfUV* out);
  Err invert();
  double determinant() const { return vecCross2d(m_u, m_v); }

  bool isIdentity(double tol = DOUBLE_EPS) const;
  // The identity is a translation.
  bool isTranslation(double tol = DOUBLE_EPS) const;
  // A rotation or a mirror times one scale, which is never negative.
  bool isConformal(double* scale = nullptr) const;
};
