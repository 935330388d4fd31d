// Which profiles a helix solid can have.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class Geometry;

// Whether the loops are closed and lie in the half-plane of the axis and the x direction, to the vertex tolerance. Curves that
// are no lines need exact surfaces.
Err checkHelixLoops(OwnerArr<CurveLoop> const& loops, double const* origin, double const* xDir, double const* axis,
                    Geometry const* geometry, bool bUseExactHelix);
