// A plane as a point and a direction.
#pragma once

#include "basalt/geometry/XYZ.h"

struct SimplePlane {
  XYZ m_origin;
  XYZ m_normal;  // unit
};
