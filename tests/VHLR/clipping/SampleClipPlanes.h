#pragma once

#include <vector>

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

inline Arr<double[3]> makePnts(std::vector<XYZ> const& pnts) {
  Arr<double[3]> out;
  for (XYZ const& pnt : pnts) out.append(pnt);
  return out;
}

// Two planes that keep what lies between two values of x.
inline Arr<double[3]> makeSlab(double low, double high) {
  return makePnts({{low, 0, 0}, {1, 0, 0}, {high, 0, 0}, {-1, 0, 0}});
}
