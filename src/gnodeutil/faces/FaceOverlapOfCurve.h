// Which part of a curve on a face overlaps the face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class Face;
class GCurve;

// At most one interval of the curve's parameter, from the first to the last place on the boundary or, where the curve begins
// or ends in the face, its own end. Holes in between are not left out. Without loops the boundary is that of the face's
// outer loops.
Err findFaceOverlappingIntervalsForCurve(Face const* face, GCurve const* curve, Arr<double[2]>& intervals,
                                         OwnerArr<CurveLoop> const* loops = nullptr);
