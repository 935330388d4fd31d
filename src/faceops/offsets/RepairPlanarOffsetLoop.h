// Offset loops that close in on themselves.
#pragma once

#include "faceops/offsets/OffsetBoundaryHelper.h"

// Curves that were only trimmed to their neighbours may lie where other sides of the loop have moved over them. If all sides
// have moved equally far, the loop is made anew then from what they leave of the planar face, which may be nothing.
// ERR_FAILURE when it falls apart into several: one offset loop can't stand for them.
//
// untrimmed: copies of the offset curves as they came from the edges, one for each edge of the loop; they are used up.
Err repairPlanarOffsetLoop(EdgeLoop const* loop, CurveLoop& untrimmed, Owner<CurveLoop>& offsetLoop,
                           OffsetCurveOrigins& origins);
