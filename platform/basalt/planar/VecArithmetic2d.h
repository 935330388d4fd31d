// Arithmetic on vectors of two numbers. Inline, as its counterpart in space. An output may be one of the inputs.
// Where a metric {{E, F}, {F, G}} is given, lengths and angles are those on the surface that the parameters describe.
#pragma once

#include <algorithm>
#include <cmath>

#include "basalt/Codes.h"

inline double vecDot2d(double const* a, double const* b) { return a[0] * b[0] + a[1] * b[1]; }

inline double vecDotInMetric(double const* a, double const* b, double const (*metric)[2]) {
  return a[0] * (metric[0][0] * b[0] + metric[0][1] * b[1]) + a[1] * (metric[1][0] * b[0] + metric[1][1] * b[1]);
}

// Times the root of the metric's determinant.
inline double vecCross2d(double const* a, double const* b, double const (*metric)[2] = nullptr) {
  double const cross = a[0] * b[1] - a[1] * b[0];
  if (!metric) return cross;
  return cross * std::sqrt(std::max(0.0, metric[0][0] * metric[1][1] - metric[0][1] * metric[1][0]));
}

inline void vecAdd2d(double const* a, double const* b, double* out) {
  out[0] = a[0] + b[0];
  out[1] = a[1] + b[1];
}

inline void vecSub2d(double const* a, double const* b, double* out) {
  out[0] = a[0] - b[0];
  out[1] = a[1] - b[1];
}

inline void vecScale2d(double const* v, double s, double* out) {
  out[0] = v[0] * s;
  out[1] = v[1] * s;
}

// a u + b v
inline void vecLinCom2d(double a, double const* u, double b, double const* v, double* out) {
  out[0] = a * u[0] + b * v[0];
  out[1] = a * u[1] + b * v[1];
}

inline double vecLength2dSqr(double const* v) { return vecDot2d(v, v); }

inline double vecLength2d(double const* v, double const (*metric)[2] = nullptr) {
  // A metric at a pole is singular: rounding may bring its squares below zero. NaN stays.
  if (!metric) return std::sqrt(vecDot2d(v, v));
  double const square = vecDotInMetric(v, v, metric);
  return square < 0 ? 0.0 : std::sqrt(square);
}

inline double vecDist2dSqr(double const* a, double const* b) {
  double const d[2] = {a[0] - b[0], a[1] - b[1]};
  return vecDot2d(d, d);
}

inline double vecDist2d(double const* a, double const* b, double const (*metric)[2] = nullptr) {
  double const d[2] = {a[0] - b[0], a[1] - b[1]};
  return vecLength2d(d, metric);
}

inline bool vecAlmostEqual2d(double const* a, double const* b) { return vecDist2dSqr(a, b) <= DOUBLE_EPS * DOUBLE_EPS; }

// ERR_SINGULAR below a length of 1e-9, not at it.
inline Err vecUnit2d(double const* v, double* out, double const (*metric)[2] = nullptr) {
  double const l = vecLength2d(v, metric);
  if (!(l >= DOUBLE_EPS && std::isfinite(l))) return ERR_SINGULAR;
  if (out) {
    out[0] = v[0] / l;
    out[1] = v[1] / l;
  }
  return ERR_SUCCESS;
}

inline Err vecUnit2d(double* v) { return vecUnit2d(v, v); }
