// The box around part of a surface.
#pragma once

#include "basalt/Codes.h"

class Surface;
class TessEpsCntrl;

// box: its lower and its upper corner. uvBox: the lower and the upper (u, v) of the part; null: the surface's own envelope.
//
// Where no face over the part can be measured, the box is that of numIsolines isolines in each direction, at least two; the
// surface may bulge out of it between them. The box is written on success alone.
Err computeSurfaceBBox(Surface const* surface, double (*box)[3], TessEpsCntrl const& tolerances,
                       double const (*uvBox)[2], int numIsolines);
