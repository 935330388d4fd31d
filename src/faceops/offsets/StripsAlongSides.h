// What strips along the sides of an outline leave of it.
#pragma once

#include "basalt/Containers.h"

class CurveLoop;
class Plane;

// False when the strips may cover all, or when a side isn't straight. Each strip reaches on to where its inner border meets
// those of its neighbours.
//
// The outline runs counter-clockwise in the parameters of the plane. widths: one for each side.
bool surelyLeaveSome(Arr<double> const& widths, CurveLoop const& outline, Plane const& plane);
