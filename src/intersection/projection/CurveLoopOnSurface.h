// Loops projected onto surfaces.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class Surface;
class TessEpsCntrl;

enum ProjectTagType : int {
  PTT_KEEP_PROJECTED = 0,  // the tags that the projection gives
  PTT_COPY = 1,            // those of the loop's curves
  PTT_NUMBER = 2           // 1, 2, 3 ... in the order of the loop
};

// Projects along a direction, or with null to the nearest points. One of the loop and its polyline in (u, v) is needed.
//
// The polyline goes on across the seams of periodic parameters; closed tells whether it ends where it starts, and then that
// point stands there once. ERR_FAILURE: it can't be told, as at a pole, and the polyline keeps what it held.
Err projectCurveLoopOntoSurface(Surface const* surface, CurveLoop const* loop, double const* dir,
                                TessEpsCntrl const& tols, Owner<CurveLoop>* projectedLoop, ProjectTagType tagType,
                                Arr<double[2]>* polyline, bool* closed);
