// Sorts the loops of a face into outer loops and their holes.
#pragma once

#include "builders/tessellated/ShapeBuildLog.h"
#include "builders/tessellated/TessFaceData.h"
#include "builders/tessellated/TessShapeFactory.h"

enum LoopRelation : int {
  LrApart = 4,
  LrTouching = 8,
  LrFirstInside = 16,
  LrSecondInside = 32,
  LrFailed = 128,
};

// The boxes are least u, least v, greatest u, greatest v. The squared distance is negative when there was no need to know.
LoopRelation classifyLoopPair(Arr<UV> const& loopA, double const* boxA, Arr<UV> const& loopB, double const* boxB,
                              double& smallestDistSqr);

// Puts the outer loop of the face first. Separate outer loops become faces of their own at the end of the set. A face
// whose loops cross, come too close or are nested deeper is marked as unusable, or ends the call with ERR_CANCELLED in the
// mode for solids.
Err arrangeFaceLoops(TessShapeFactory::Mode mode, Arr<TessFaceDesc>& faceSet, Arr<TessFaceData>& faceData,
                     int faceIndex, bool& failed, Arr<TessellatedBuildIssue>* counters, ShellBuildLog* log);
