// Where the intersection curves of two faces start and end.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class TessEpsCntrl;
struct EdgeEnd;
struct EdgePntVec;
struct VertexInfo;

// The directions in which the curves leave the vertices that lie on both faces. vertexIdxs names the vertex of each, and
// edgeEnds, which is filled only for faces on one surface, the edge of the first operand that the curve follows.
Err collectEPVsForFacePair(Face const* face0, Face const* face1, bool onOneSurface, Arr<VertexInfo> const& vertices,
                           TessEpsCntrl const& tols, Arr<EdgePntVec>* candidates, Arr<int>* vertexIdxs,
                           Arr<EdgeEnd>* edgeEnds);
