// Whether a surface looks the same all along one of its parameters.
#pragma once

#include "basalt/Codes.h"

class Envelope;
class Surface;

// Compares isolines along the parameter `varyingIndex`, at even steps of the other one, with the first of them. *result: 0
// some differ in shape, or one has no length; 1 all have one shape and size, as on a cylinder; 2 one shape in several
// sizes, as on a cone. Without a rectangle of parameters the surface's own one is searched. The relative tolerance of
// lengths may be up to 0.5, that of angles 0.1 to 30 degrees, in radians.
Err surfaceHasSimilarCrossections(Surface const* surface, Envelope const* rectangle, int numSections, int numPnts,
                                  int varyingIndex, int* result, double lengthTol, double angleTol);
