// Offset loops that close in on themselves.
#pragma once

#include "faceops/offsets/OffsetBoundaryHelper.h"

// Sides of a planar face may move past others that aren't their neighbours, and round ones away from theirs. The trimmed loop
// then meets itself, runs the other way round or doesn't bound what the sides leave. Such a loop is made anew from the borders
// of the strips that the sides have passed; it may be empty. ERR_FAILURE when what is left falls apart.
//
// untrimmed: the curves, one for each edge of the loop.
Err repairPlanarOffsetLoop(EdgeLoop const& loop, CurveLoop const& untrimmed, OffsetCurveOrigins const& untrimmedOrigins,
                           bool forSplit, Owner<CurveLoop>& offsetLoop, OffsetCurveOrigins& origins);
