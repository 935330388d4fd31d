// Offset loops that close in on themselves.
#pragma once

#include "faceops/offsets/OffsetBoundaryHelper.h"

// False where sides of a planar face have moved past others that aren't their neighbours: the trimmed loop is open then, runs
// the other way round or meets itself.
bool isOffsetLoopSound(EdgeLoop const& loop, CurveLoop const& offsetLoop);

// Makes such a loop anew from what its curves, as they come from the edges, leave of the planar face, which may be nothing.
// A loop that only touches itself in points stays. ERR_FAILURE when the rest falls apart, or can't be told: with different
// distances some sides are overtaken before they reach others.
//
// untrimmed: the curves, one for each edge of the loop; they are used up.
Err repairPlanarOffsetLoop(EdgeLoop const& loop, CurveLoop& untrimmed, OffsetCurveOrigins const& untrimmedOrigins,
                           Owner<CurveLoop>& offsetLoop, OffsetCurveOrigins& origins);
