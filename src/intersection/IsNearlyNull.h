// Whether a derivative vanishes.
#pragma once

#include <cmath>

#include "basalt/Codes.h"

// Coordinate by coordinate, unlike vecIsNull, which goes by the length.
inline bool isNearlyNull(double const* v) {
  return std::abs(v[0]) < DOUBLE_EPS && std::abs(v[1]) < DOUBLE_EPS && std::abs(v[2]) < DOUBLE_EPS;
}
