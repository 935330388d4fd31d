// Affine maps of one parameter.
#pragma once

#include <cmath>

#include "basalt/Codes.h"

// t -> scale t + shift. The identity at first.
class TrfParam {
 public:
  double m_scale = 1, m_shift = 0;

  // Any type is the identity.
  TrfParam(int = 0) {}
  TrfParam(double scale, double shift) : m_scale(scale), m_shift(shift) {}

  void setVectors(double scale, double shift) { *this = TrfParam(scale, shift); }
  void getVectors(double* scale, double* shift) const;
  void setToZero() { setVectors(0, 0); }
  // Takes the two parameters `from` to the two `to`; ERR_SINGULAR when those of `from` coincide.
  Err setFromSpanningPoints(double const from[2], double const to[2]);

  double transformPoint(double t) const { return m_scale * t + m_shift; }
  double transformVector(double dt) const { return m_scale * dt; }

  // b is applied first; out may be a or b and is returned.
  static TrfParam* concatTrfParam(TrfParam const& a, TrfParam const& b, TrfParam* out);
  // ERR_SINGULAR for a scale of at most 1e-9 in size.
  Err invert();
  bool isIdentity(double tol = DOUBLE_EPS) const;
};

bool trfParamsAreAlmostEqual(TrfParam const& a, TrfParam const& b);
