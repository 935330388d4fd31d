// Curves that pass closely by a pole.
#pragma once

#include "basalt/Containers.h"

struct EdgePnt;
class Surface;

// Whether two successive points lie so far apart around a pole of the surface that the line between them need not follow the
// curve. side: where the points have their parameters on the surface.
bool leapsRoundPole(Arr<EdgePnt> const& pnts, int side, Surface const& surface);
