// Tells offset loops that went wrong.
#pragma once

#include "basalt/Containers.h"

class CurveLoop;
class EdgeLoop;
class Plane;

// Whether an offset loop is closed, doesn't meet itself and runs as the loop of the face does, which may be round.
bool isSoundOffsetLoop(CurveLoop const& offsetLoop, EdgeLoop const& loop);

// Whether loops are what is left of an outline when all its sides move inwards by one distance: they keep that distance from
// the sides, and lack no corner that these leave. Loops that run around nothing, where sides have moved past the middle, are
// taken out first. Beside arcs lines may bridge gaps, which come closer.
//
// The outline runs counter-clockwise in the parameters of the plane.
bool reduceToInset(OwnerArr<CurveLoop>* loops, CurveLoop const& outline, Plane const& plane, double distance,
                   bool mayBridge);
