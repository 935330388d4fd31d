// Which vertices of two profiles a blend may join.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "solids/blends/VertexPair.h"

// ERR_SUCCESS when the pairs go around both profiles together and leave out no vertex: each vertex of one is joined to a
// stretch of the other, and the next one takes over at its last vertex or the one after it. ERR_FAILURE otherwise.
// vertexCounts: of the first and of the second profile. Open profiles are taken as closed.
Err validateVertexPairSet(crs::Set<VertexPair> const& pairs, int const vertexCounts[2]);
