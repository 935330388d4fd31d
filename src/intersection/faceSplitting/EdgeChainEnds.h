// The places where chains of new edges meet the boundary of a face and each other.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class Face;
struct PreEdgeChain;
struct VertexInfo2d;

// Finds or makes the vertices at the two ends of a chain, with the boundary edges that meet there, and enters their indices
// under the chain. After a failure the vertices made so far stay.
Err createVerticesFromEdgeChainEnds(PreEdgeChain const* chain, double tol, Face* face, Arr<VertexInfo2d>* vertices,
                                    crs::Map<PreEdgeChain const*, int>* startVertex,
                                    crs::Map<PreEdgeChain const*, int>* endVertex);
// Adds the first and the last edge of a chain to its vertices. An edge that is there already is a failure.
Err addPntOnEdgeForEdgeChainEnds(Arr<Edge*> const& chainEdges, double tol, VertexInfo2d* startVertex,
                                 VertexInfo2d* endVertex);

// Whether two of the chains meet anywhere but at the ends of both. intersectFlag: by the stored points alone.
Err edgeChainsIntersect(Arr<Arr<Edge*>> const& chains, bool intersectFlag, bool* intersect);
