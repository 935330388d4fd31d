// Tells offset loops that went wrong.
#pragma once

#include <vector>

class CurveLoop;
class Plane;

// Whether loops are what is left of an outline when all its sides move inwards by one distance: they keep that distance from
// the sides, and lack no corner that these leave. Lines that bridge gaps beside arcs come closer; where there may be some,
// only a whole loop can be too close. The outline runs counter-clockwise in the parameters of the plane.
bool isInset(std::vector<CurveLoop const*> const& loops, CurveLoop const& outline, Plane const& plane, double distance,
             bool mayBridge);

// Whether a loop in the plane of an outline leaves it.
bool reachesBeyond(CurveLoop const& loop, CurveLoop const& outline, Plane const& plane);
