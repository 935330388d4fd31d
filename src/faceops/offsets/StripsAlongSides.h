// What strips along the sides of an outline leave of it. The outline runs counter-clockwise in the parameters of a plane, and
// each side has its width.
#pragma once

#include "basalt/Containers.h"

class CurveLoop;
class Plane;

// Whether loops within the outline run along the strips and around all that these leave. Each strip reaches on to where its
// inner border meets those of its neighbours. True where that can't be told, as beside sides that aren't straight.
bool areLeftByStrips(OwnerArr<CurveLoop> const& loops, Arr<double> const& widths, CurveLoop const& outline,
                     Plane const& plane);
