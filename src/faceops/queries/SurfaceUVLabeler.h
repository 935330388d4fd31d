// What a host gives to the points of a face or surface.
#pragma once

#include "basalt/Codes.h"

class SurfaceUVLabeler {
 public:
  virtual ~SurfaceUVLabeler() = default;
  virtual Err getLabelForUV(double const uv[2], int* label) const = 0;
};
