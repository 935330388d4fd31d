// What strips along the sides of an outline leave of it. The outline runs counter-clockwise in the parameters of a plane, and
// each side has its width.
#pragma once

#include "basalt/Containers.h"

class CurveLoop;
class Plane;

// False when the strips may cover all, or when a side isn't straight. Each strip reaches on to where its inner border meets
// those of its neighbours.
bool surelyLeaveSome(Arr<double> const& widths, CurveLoop const& outline, Plane const& plane);

// Whether a loop within the outline surely runs around a part of the strip across from its side, as if that hadn't moved.
bool reachesIntoStrip(CurveLoop const& loop, Arr<double> const& widths, CurveLoop const& outline, Plane const& plane);
