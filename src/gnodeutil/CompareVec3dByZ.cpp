/*
 * The first clear difference from z downwards decides: (5, 0, 1) precedes (0, 0, 2).
 */
#include "gnodeutil/CompareVec3dByZ.h"

#include <cmath>

#include "basalt/Codes.h"

bool compareVec3dByZ(double const (&a)[3], double const (&b)[3]) {
  for (int i = 2; i >= 0; --i)
    if (std::fabs(a[i] - b[i]) > DOUBLE_EPS) return a[i] < b[i];
  return true;
}
