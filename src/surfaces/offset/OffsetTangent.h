// How an offset surface runs where its basis gives no derivative of the normal.
#pragma once

#include "basalt/Geometry.h"

class Surface;

// The derivative by one of the two parameters (dir) of the surface that lies at a distance from the basis along its
// normal, by central difference. normalAtUV tells sides apart where the normal turns over beside a pole.
void computeOffsetTangentByDifference(Surface const& basis, double const* uv, int dir, XYZ const& normalAtUV,
                                      double distance, double* tangent);
