// Two faces on one surface made one.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class TessEpsCntrl;

// The result face takes over the loops of the other, which stays behind inactive and without loops. The edges between the
// two stay in the geometry without links; deleting them is up to the caller, who finds their tags in pRemovedEdgeTags.
//
// Faces without a common edge are left alone unless mergeWithoutSharedEdges. skipCoincidenceTest: the caller knows that
// they lie on one surface; parameters are found by projection then.
Err mergeFaces(Face* pResultFace, Face* pOtherFace, bool mergeWithoutSharedEdges = false,
               Arr<int>* pRemovedEdgeTags = nullptr, bool skipCoincidenceTest = false,
               TessEpsCntrl const* pTessEpsCntrl = nullptr);
