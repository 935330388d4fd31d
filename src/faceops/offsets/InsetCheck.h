// Tells offset loops that went wrong.
#pragma once

#include <vector>

#include "basalt/Containers.h"

class CurveLoop;
class Plane;

// All sides of an outline have moved inwards by one distance. It runs counter-clockwise in the parameters of the plane.

// Where sides have moved past the middle, their offset curves may close again around nothing.
void removeLoopsAroundNothing(CurveLoop const& outline, Plane const& plane, double distance,
                              OwnerArr<CurveLoop>* loops);

// Whether loops are what is left: they keep their distance from the sides, and lack no corner that these leave. Beside arcs
// lines may bridge gaps, which come closer.
bool isInset(std::vector<CurveLoop const*> const& loops, CurveLoop const& outline, Plane const& plane, double distance,
             bool mayBridge);

// Whether a loop in the plane of an outline leaves it.
bool reachesBeyond(CurveLoop const& loop, CurveLoop const& outline, Plane const& plane);
