// Threads, springs, spiral ramps: solids whose profile turns about an axis and rises with the angle.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/system/ElementId.h"

class CurveLoop;
class GCylindricalHelix;
class Geometry;

// Adds the solid that closed loops sweep from one angle to the other, while they rise by the signed height.
//
// At angle 0 the loops lie on the x side of the axis, outer ones counter-clockwise with x to the right and the axis up;
// otherwise the solid is inside out. Both directions are unit vectors. Points of lines on the axis don't rise. Styles of -1
// stay unset. bUseExactHelix: else splines take the place of helices, and the profile must consist of lines. After a failure
// the faces made so far stay.
Err createHelixSolid(double const* origin, double const* xDir, double const* axis, OwnerArr<CurveLoop> const& loops,
                     double startAngle, double endAngle, double height, Geometry* geometry, int faceKey, int edgeKey,
                     ElementId gStyleId, ElementId renderStyleId, bool bUseExactHelix);

// The same in the frame and over the range of a bounded helix, exactly.
Err createHelixSolid(GCylindricalHelix const* helix, OwnerArr<CurveLoop> const& loops, Geometry* geometry, int faceKey,
                     int edgeKey, ElementId gStyleId, ElementId renderStyleId);
