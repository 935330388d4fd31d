// What lies too near to the eye of a perspective view. In a parallel view all of it passes unchanged.
#pragma once

#include "VHLR/quadtree/objects/ObjectBaseVHLR.h"

bool clipSegmentToNearPlane(AuxDataVHLR const& view, double p0[3], double p1[3]);  // false: nothing is left
bool isPointInsideNearPlane(AuxDataVHLR const& view, double const pnt[3]);
// Whether the box of the object isn't empty and reaches in front of the plane; that part of it is divided.
bool isBoxInFrontOfNearPlane(ObjectBaseVHLR const& object, Outline& viewBox);
