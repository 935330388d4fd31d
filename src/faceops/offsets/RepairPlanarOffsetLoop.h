// Offset loops that close in on themselves.
#pragma once

#include "faceops/offsets/OffsetBoundaryHelper.h"

// Sides of a planar face may move past others that aren't their neighbours. The trimmed loop is open then, runs the other way
// round, meets itself, comes too close to a side or lacks a part. Such a loop is made anew from what all offset curves leave
// of the plane, which may be nothing; one that only touches itself in points stays. ERR_FAILURE when the rest falls apart,
// or can't be told.
//
// untrimmed: the curves, one for each edge of the loop; they are used up.
Err repairPlanarOffsetLoop(EdgeLoop const& loop, CurveLoop& untrimmed, OffsetCurveOrigins const& untrimmedOrigins,
                           Owner<CurveLoop>& offsetLoop, OffsetCurveOrigins& origins);
