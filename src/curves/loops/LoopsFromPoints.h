// Loops of lines from points, and the plane that loops lie nearest to.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class Plane;
class TessEpsCntrl;

// Leaves out repeated points, those within a straight stretch, and spikes. The lines have consecutive tags.
// ERR_TOO_SHORT: not enough is left.
Err getCurveLoopFromPoints(Arr<double[3]> const& pnts, Owner<CurveLoop>& loop, int firstTag, bool closed);

enum ProjectionPlaneMethod : int { PPM_BEST_FIT = 0 };
Err getBestProjectionPlane(Arr<CurveLoop const*> const& loops, Plane* plane, TessEpsCntrl const& tols, bool orient,
                           ProjectionPlaneMethod method);
