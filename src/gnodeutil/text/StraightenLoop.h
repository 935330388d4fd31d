// Loops of letters, made exact.
#pragma once

#include <cmath>

#include "basalt/Containers.h"

// Makes segments that are almost parallel to an axis exactly so, and closes the loop in the middle between its ends. Point
// is UV or XYZ.
template <class Point>
void straightenAndCloseLoop(Arr<Point>& loop) {
  constexpr int DIM = sizeof(Point) / sizeof(double);
  constexpr double SMALL_SLOPE = 0.0034906585039886557;  // 0.2 degree
  constexpr double SHORTEST = 1e-9;
  for (int i = 1; i < loop.size(); ++i) {
    Point const before = loop[i - 1], d = loop[i] - before;
    for (int axis = 0; axis < DIM; ++axis) {
      bool isAlongAxis = std::fabs(d[axis]) > SHORTEST;
      for (int k = 0; k < DIM; ++k)
        if (k != axis) isAlongAxis = isAlongAxis && std::fabs(d[k] / d[axis]) < SMALL_SLOPE;
      if (!isAlongAxis) continue;
      for (int k = 0; k < DIM; ++k)
        if (k != axis) loop[i][k] = before[k];
    }
  }
  if (!loop.empty()) loop.front() = loop.back() = (loop.front() + loop.back()) * 0.5;
}
