/*
 * Rounds a non-negative t to the nearest multiple of 1 / (n - 1) and compares.
 */
#include "quilts/UniformGrid.h"

#include <cmath>

#include "basalt/geometry/VecArithmetic.h"

bool isOnUniformGrid(int n, double t) {
  if (n <= 1) return false;
  double const steps = n - 1;
  return almostEqual(t, std::trunc(steps * t + 0.5) / steps);
}
