// Pieces of face-surface intersections as curves in space.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class FaceSurfXSeg;
class GCurve;
class Surface;

// Mode 0 builds the curve on the face, 1 on the surface, any other between the two. Two points give a line in any case. In
// modes 0 and 1 a success may come without a curve.
Err faceSurfXSegToCurve(FaceSurfXSeg const& xSeg, Face const* face, Surface const* surface, Owner<GCurve>& curve,
                        int mode);
