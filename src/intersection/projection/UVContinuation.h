// The parameters of points along a curve on a surface: each follows from its neighbour.
#pragma once

#include "basalt/Codes.h"

class Surface;

// Moves a parameter point by whole periods next to its neighbour. A parameter that is free at an apex or a pole takes the
// neighbour's value.
void continueUVFrom(double const* neighbour, Surface const& surface, double* uv);

// Projects a point of the curve. The neighbour leads to it, unless the surface comes nearer than tol elsewhere only.
Err projectPntBeside(double const* neighbour, Surface const& surface, double const* pnt, double tol, double* uv,
                     double* dist);
