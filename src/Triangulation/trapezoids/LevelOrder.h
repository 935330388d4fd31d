// How the trapezoidation compares points: by height, and from left to right where they are level.
#pragma once

#include "basalt/geometry/UV.h"
#include "basalt/geometry/VecArithmetic.h"

inline bool isAbove(UV const& a, UV const& b) { return a.v > b.v + DOUBLE_EPS || (almostEqual(a.v, b.v) && a.u > b.u); }

inline bool isAboveOrEqual(UV const& a, UV const& b) {
  return a.v > b.v + DOUBLE_EPS || (almostEqual(a.v, b.v) && a.u >= b.u);
}

// Where the points coincide, both the higher and the lower one are b.
inline UV const& getHigher(UV const& a, UV const& b) {
  return a.v > b.v + DOUBLE_EPS || (almostEqual(a.v, b.v) && a.u > b.u + DOUBLE_EPS) ? a : b;
}

inline UV const& getLower(UV const& a, UV const& b) {
  return a.v < b.v - DOUBLE_EPS || (almostEqual(a.v, b.v) && a.u < b.u - DOUBLE_EPS) ? a : b;
}
