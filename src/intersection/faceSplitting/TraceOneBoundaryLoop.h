// The regions of a face whose boundary is being redrawn, found by walking along both sides of each new chain.
#pragma once

#include "intersection/faceSplitting/ChainEdgeMaps.h"

class Face;
class SortedEdgesAtVertex;
class TracedLoop;
struct VertexInfo2d;

// Side 0 of a chain is walked from its start, side 1 from its end.
struct ChainEditMaps : ChainEdgeMaps {
  crs::Map<PreEdgeChain const*, int>
      m_gStyles[2];                           // for edges that run against [0] or along [1] the loop that chose it
  crs::Set<PreEdgeChain const*> m_traced[2];  // the chains walked on each side
};
// ERR_ALREADY: the chain was walked on that side before.
Err setTraceFlag(ChainEditMaps* maps, int side, PreEdgeChain const* chain);
bool isTraceFlagSet(ChainEditMaps* maps, int side, PreEdgeChain const* chain);

// The traced loops on the two sides of each chain. It owns neither.
struct ChainTracedLoops {
  OwnerArr<PreEdgeChain> const* m_pChains = nullptr;
  crs::Map<PreEdgeChain const*, int> m_chainIndex;
  Arr<TracedLoop*> m_firstLoop, m_secondLoop;  // by the index of the chain; null until found

  explicit ChainTracedLoops(OwnerArr<PreEdgeChain> const* chains);
};
// ERR_NONE_FOUND for an unknown chain.
Err getChainIndex(ChainTracedLoops const* table, PreEdgeChain const* chain, int* index);
Err associateTracedLoop(ChainTracedLoops* table, PreEdgeChain const* chain, TracedLoop* loop);
// The chains on which the loop runs.
Err getEdgeChains(ChainTracedLoops const* table, TracedLoop const* loop, Arr<PreEdgeChain const*>* out);

// Walks from a vertex along an edge until it is there again. At a vertex it turns to the next chain, and follows the boundary
// only where there is none. chainEndVertices are two maps, to the vertices at which the chains start and end. The last two
// outputs may be null; walksOrientedSide: the loop runs on that side of the oriented chain.
Err traceOneBoundaryLoop(int startVertex, Edge* startEdge, Face* face, Arr<VertexInfo2d>* vertices,
                         OwnerArr<SortedEdgesAtVertex>* sortedEdges,
                         crs::Map<PreEdgeChain const*, int>* chainEndVertices, crs::Map<Edge const*, int>* useCounts,
                         ChainEditMaps* maps, double tol, Owner<TracedLoop>* out,
                         Arr<PreEdgeChain const*>* walkedChains, PreEdgeChain const* orientedChain, int orientedSide,
                         bool* walksOrientedSide);

// Leaves the clockwise loops that are holes of the edited face. testNesting: not those inside the loop beyond their chain.
Err filterCwTracedLoops(Face* face, OwnerArr<TracedLoop>* cwLoops, ChainTracedLoops const* table,
                        TracedLoop const* orientedLoop, bool testNesting);
