// The order in which the side faces of a blend follow each other.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "solids/blends/VertexPair.h"

class BlendSection;

// For each bottom vertex the top vertices that it is joined to, going around the blend: each list starts where the one before
// it ended. A point is joined to everything, whatever the pairs say. They must be a valid mapping. A closed loop of one
// curve is refused with ERR_BAD_ARGUMENTS.
Err extractOrderedVertexPairs(crs::Set<VertexPair> const* vertexPairs, BlendSection const* bottom,
                              BlendSection const* top, Arr<Arr<int>>* orderedPairs);

// Puts a stretch of a profile's vertices into the order in which the profile runs through them. A list of all vertices begins
// at startIdx; -1: no matter where. The output may be the input.
Err sortVertexIndices(Arr<int> const& indices, int numVerts, bool isClosed, Arr<int>* sorted, int startIdx);
