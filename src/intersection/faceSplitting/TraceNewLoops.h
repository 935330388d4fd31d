// The regions into which chains of new edges cut a face, found by walking around them.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/faceSplitting/ChainEdgeMaps.h"

class Face;
class SortedEdgesAtVertex;
class TracedLoop;
struct VertexInfo2d;

// The boundary is divided at the vertices already. chainVertices are two maps, from a chain to the index of the vertex at
// which it starts and to that at which it ends. Counter-clockwise loops will bound the new faces, clockwise ones are holes.
// After a failure the loops found so far stay in the arrays.
Err traceNewLoops(Face* face, Arr<VertexInfo2d> const& vertices,
                  crs::Map<PreEdgeChain const*, int> const* chainVertices, ChainEdgeMaps const* maps, double tol,
                  OwnerArr<TracedLoop>* ccwLoops, OwnerArr<TracedLoop>* cwLoops);

// Walks from one end of the start edge until it has run along the closing edge. sorted has an entry for each vertex, at
// which the walk turns to the neighbour in that direction.
Err traceOneLoop(Face* face, Edge* startEdge, double startParam, Edge* closingEdge, int dir,
                 Arr<VertexInfo2d> const& vertices, OwnerArr<SortedEdgesAtVertex> const& sorted,
                 crs::Map<PreEdgeChain const*, int> const* chainVertices, ChainEdgeMaps const* maps, double tol,
                 crs::Map<Edge const*, int>* useCounts, Owner<TracedLoop>* out);

// Whether the face lies between the ends of two edges at a vertex, the second of which follows the first in counter-clockwise
// order.
bool edgesAtVertexDetermineRegion(Edge const* edge1, double param1, Edge const* edge2, double param2, Face const* face,
                                  ChainEdgeMaps const* maps);
