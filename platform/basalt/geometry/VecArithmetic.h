// Arithmetic on vectors of three numbers. Inline: every inner loop stands on it. An output may be one of the inputs.
#pragma once

#include <cmath>

#include "basalt/Codes.h"

// Component i of the output depends on component i of the inputs alone, which is why the result
// can be written straight over an input.
inline void vecAdd(double const* a, double const* b, double* out) {
  out[0] = a[0] + b[0];
  out[1] = a[1] + b[1];
  out[2] = a[2] + b[2];
}

inline void vecSub(double const* a, double const* b, double* out) {
  out[0] = a[0] - b[0];
  out[1] = a[1] - b[1];
  out[2] = a[2] - b[2];
}

inline void vecScale(double const* v, double s, double* out) {
  out[0] = v[0] * s;
  out[1] = v[1] * s;
  out[2] = v[2] * s;
}

// a u + b v
inline void vecLinCom(double a, double const* u, double b, double const* v, double* out) {
  out[0] = a * u[0] + b * v[0];
  out[1] = a * u[1] + b * v[1];
  out[2] = a * u[2] + b * v[2];
}

// Each component needs the other two of both inputs, so nothing is written until all three are
// known.
inline void vecCross(double const* a, double const* b, double* out) {
  double const x = a[1] * b[2] - a[2] * b[1];
  double const y = a[2] * b[0] - a[0] * b[2];
  double const z = a[0] * b[1] - a[1] * b[0];
  out[0] = x;
  out[1] = y;
  out[2] = z;
}

inline double vecDot(double const* a, double const* b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

inline void vecZero(double* v) { v[0] = v[1] = v[2] = 0; }

// Components beyond about 1e154 overflow when squared and give an infinite length, which vecUnit
// refuses.
inline double vecLength(double const* v) { return std::sqrt(vecDot(v, v)); }

inline double vecDistSqr(double const* a, double const* b) {
  double const d[3] = {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
  return vecDot(d, d);
}

inline double vecDist(double const* a, double const* b) { return std::sqrt(vecDistSqr(a, b)); }

// (a x b).c
inline double vecVolume(double const* a, double const* b, double const* c) {
  double cross[3];
  vecCross(a, b, cross);
  return vecDot(cross, c);
}

// Length at most tol.
inline bool vecIsNull(double const* v, double tol = DOUBLE_EPS) { return vecDot(v, v) <= tol * tol; }

// ERR_SINGULAR below a length of 1e-9, not at it.
inline Err vecUnit(double const* v, double* out, double* length = nullptr) {
  double const l = vecLength(v);
  // Written so that NaN fails as well. On failure neither `out` nor `length` is touched.
  if (!(l >= DOUBLE_EPS && std::isfinite(l))) return ERR_SINGULAR;
  if (out) {
    out[0] = v[0] / l;
    out[1] = v[1] / l;
    out[2] = v[2] / l;
  }
  if (length) *length = l;
  return ERR_SUCCESS;
}

inline Err vecUnit(double* v) { return vecUnit(v, v); }

// An absolute tolerance, with its bound included; NaN equals nothing.
inline bool almostEqual(double a, double b) { return std::fabs(a - b) <= DOUBLE_EPS; }

// Goes by distance, not by component: two differences of 0.8e-9 make 1.13e-9 and count as
// different.
inline bool vecAlmostEqual(double const* a, double const* b) { return vecDistSqr(a, b) <= DOUBLE_EPS * DOUBLE_EPS; }

// Widened first, so the differences are taken in double. Neighbouring floats near 1 are about 1e-7
// apart, so there only identical ones pass.
inline bool vecAlmostEqual(float const* a, float const* b) {
  double const p[3] = {a[0], a[1], a[2]}, q[3] = {b[0], b[1], b[2]};
  return vecAlmostEqual(p, q);
}
