// Mirrors at a point.
#pragma once

#include "basalt/Geometry.h"

// Sends centre + d to centre - d.
inline Trf makePointReflection(XYZ const& centre) {
  return Trf(XYZ(-1, 0, 0), XYZ(0, -1, 0), XYZ(0, 0, -1), centre * 2);
}
