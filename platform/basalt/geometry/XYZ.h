// A point or vector in space.
#pragma once

#include "basalt/geometry/VecArithmetic.h"

class ARuntimeClass;

// Passes wherever an array of three doubles does.
struct XYZ {
  // The conversions to an array rely on these three lying side by side at the very start of the
  // object; a virtual function or a member before them would break every call that passes an XYZ
  // as an array.
  double x = 0, y = 0, z = 0;

  XYZ() = default;
  XYZ(double x, double y, double z) : x(x), y(y), z(z) {}
  // Reads three doubles without a check, so p must point to that many.
  XYZ(double const* p) : x(p[0]), y(p[1]), z(p[2]) {}

  operator double*() { return reinterpret_cast<double*>(this); }
  operator double const*() const { return reinterpret_cast<double const*>(this); }
  // The index must be 0, 1 or 2; it is not checked.
  double& operator[](int i) { return static_cast<double*>(*this)[i]; }
  double const& operator[](int i) const { return static_cast<double const*>(*this)[i]; }

  // On ERR_SINGULAR the coordinates stay as they were.
  Err unit() { return vecUnit(*this, *this); }
  bool isUnit() const { return almostEqual(length(), 1.0); }
  bool isZero() const { return vecIsNull(*this); }
  bool isFinite() const { return std::isfinite(x) && std::isfinite(y) && std::isfinite(z); }
  double length() const { return vecLength(*this); }

  // Exact.
  bool operator==(XYZ const& o) const { return x == o.x && y == o.y && z == o.z; }

  static ARuntimeClass const* s_GetARunTimeClass();
};

inline XYZ operator+(XYZ const& a, XYZ const& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
inline XYZ operator-(XYZ const& a, XYZ const& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
inline XYZ operator-(XYZ const& a) { return {-a.x, -a.y, -a.z}; }
inline XYZ operator*(XYZ const& a, double s) { return {a.x * s, a.y * s, a.z * s}; }
inline XYZ operator*(double s, XYZ const& a) { return a * s; }

// The call with three arguments picks the array version, which writes into `product` through its
// conversion.
inline XYZ vecCross(XYZ const& a, XYZ const& b) {
  XYZ product;
  vecCross(a, b, product);
  return product;
}

inline bool almostEqual(XYZ const& a, XYZ const& b) { return vecAlmostEqual(a, b); }
