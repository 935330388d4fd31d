// Where a parameter of a quilt lies on the surface of a patch.
#pragma once

#include "quilts/patches/QuiltPatch.h"

// The linear map that takes the quilt's s0 to c0 and s1 to c1.
struct ParamMap {
  ParamMap(double s0, double s1, double c0, double c1) { QuiltPatch::findCoefs(s0, s1, coef, shift, c0, c1); }

  double coef, shift;
};
