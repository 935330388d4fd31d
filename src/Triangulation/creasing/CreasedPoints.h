// The points of a region in space.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

// The arrays stay with the caller, and may grow or shrink.
struct CreasedPoints {
  Arr<double[2]>& uvs;
  Arr<double> const& heights;

  int size() const { return uvs.size(); }
  XYZ operator[](int i) const { return {uvs[i][0], uvs[i][1], heights[i]}; }
};
