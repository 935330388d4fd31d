// Which vertices of two sections a blend joins.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "solids/blends/VertexPair.h"

class BlendSection;

// The mapping for callers that have none. Closed loops are joined with the least twist, open ones from their starts on. The
// pairs are cleared first.
Err createDefaultVertexMappingForBlendSections(BlendSection const* from, BlendSection const* to,
                                               crs::Set<VertexPair>* pairs);

// Follows the vertices of a closed loop that was reversed. Side 0: the first index of each pair. ERR_FAILURE: a pair has no
// vertex on that side; the pairs that came before it are left.
Err remapVertexIndices(int side, int numVertices, crs::Set<VertexPair>* pairs);
