// Cuts things at planes. A plane is a point with the unit normal towards the side that is kept; what lies within 1e-9
// behind it is still inside.
#pragma once

#include "pictor/draw/ClipInterface.h"

class GNodeClipper {
 public:
  // Shortens the segment. One that only touches the plane from outside is clipped to a point.
  static NodeClipStatus clipLine(double p0[3], double p1[3], double const planePnt[3], double const planeNormal[3]);
  static NodeClipStatus clipPoint(double const pnt[3], double const planePnt[3], double const planeNormal[3]);
};
