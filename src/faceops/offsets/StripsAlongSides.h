// What strips along the sides of an outline or a hole leave beside it. In the parameters of the plane an outline runs
// counter-clockwise, a hole clockwise, and each side has its width.
#pragma once

#include "basalt/Containers.h"

class CurveLoop;
class Plane;

// Whether loops run along the strips and part all from them that these leave. Each strip reaches on to where its inner border
// meets those of its neighbours. True where that can't be told, as beside sides that aren't straight.
//
// mayLeaveLess: it is enough that they take the strips away.
bool areLeftByStrips(OwnerArr<CurveLoop> const& loops, bool mayLeaveLess, Arr<double> const& widths,
                     CurveLoop const& outline, Plane const& plane);
