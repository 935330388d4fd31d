// Replacing surfaces by the planes, cylinders and cones that they are.
#pragma once

#include "basalt/Containers.h"

class SurfParamTrf;
class Surface;

// Empty: no simpler form. The map, if wanted, takes the surface's parameters to those of the result; there may be none.
Owner<Surface> simplifySurface(Surface const& surface, bool setEnvelope, Owner<SurfParamTrf>* trf = nullptr);

// Whether simpler surfaces come without such maps: a debug mode that brings back the old co-edges.
bool areCoEdgeCurvesDisabled();
