// A point or vector in the plane of two parameters.
#pragma once

#include "basalt/planar/VecArithmetic2d.h"

// Passes wherever an array of two doubles does.
struct UV {
  double u = 0, v = 0;

  UV() = default;
  UV(double u, double v) : u(u), v(v) {}
  UV(double const* p) : u(p[0]), v(p[1]) {}

  operator double*() { return reinterpret_cast<double*>(this); }
  operator double const*() const { return reinterpret_cast<double const*>(this); }
  double& operator[](int i) { return static_cast<double*>(*this)[i]; }
  double const& operator[](int i) const { return static_cast<double const*>(*this)[i]; }

  Err makeUnit() { return vecUnit2d(*this, *this); }

  // Exact; ordered by u, then v.
  bool operator==(UV const& o) const { return u == o.u && v == o.v; }
  bool operator<(UV const& o) const { return u < o.u || (u == o.u && v < o.v); }
};

inline UV operator+(UV const& a, UV const& b) { return {a.u + b.u, a.v + b.v}; }
inline UV operator-(UV const& a, UV const& b) { return {a.u - b.u, a.v - b.v}; }
inline UV operator*(UV const& a, double s) { return {a.u * s, a.v * s}; }
