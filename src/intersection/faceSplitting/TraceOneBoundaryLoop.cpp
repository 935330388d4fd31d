/*
 * Traces the loops that bound the pieces of a face crossed by chains of new edges, and decides
 * which clockwise loops stay as holes. A walk goes leg by leg, along a chain or along the old
 * boundary, and turns at the vertex where a leg ends, until it is back at its start vertex. Use
 * counts and trace flags belong to the caller and carry over from walk to walk, so that no two
 * loops claim the same side of a chain. The table of loops by chain has to be filled before the
 * filter looks up neighbours in it.
 */
#include "intersection/faceSplitting/TraceOneBoundaryLoop.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeEditing/VertexInfo2d.h"
#include "intersection/faceSplitting/EdgeEndIsVertex.h"
#include "intersection/faceSplitting/PreEdgeChain.h"
#include "intersection/faceSplitting/SortedEdgesAtVertex.h"
#include "intersection/faceSplitting/TracedLoop.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceInt";

// What has been walked

Err setTraceFlag(ChainEditMaps* maps, int side, PreEdgeChain const* chain) {
  if (side != 0 && side != 1) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to setTraceFlag.");
  return maps->m_traced[side].insert(chain).second ? ERR_SUCCESS : ERR_ALREADY;
}

bool isTraceFlagSet(ChainEditMaps* maps, int side, PreEdgeChain const* chain) {
  return maps->m_traced[side].count(chain) > 0;
}

// An index is the position in the array of chains at this moment, and both loop arrays get their
// size here. The array must therefore outlive the table and keep its order and length.
ChainTracedLoops::ChainTracedLoops(OwnerArr<PreEdgeChain> const* chains)
    : m_pChains(chains), m_firstLoop(chains->size()), m_secondLoop(chains->size()) {
  for (int i = 0; i < chains->size(); ++i) m_chainIndex[(*chains)[i]] = i;
}

Err getChainIndex(ChainTracedLoops const* table, PreEdgeChain const* chain, int* index) {
  auto const it = table->m_chainIndex.find(chain);
  if (it == table->m_chainIndex.end()) return ERR_NONE_FOUND;
  *index = it->second;
  return ERR_SUCCESS;
}

// The slots fill in the order of the calls, not by side: the first loop goes to m_firstLoop, the
// second to m_secondLoop, and a third gets ERR_FAILURE.
Err associateTracedLoop(ChainTracedLoops* table, PreEdgeChain const* chain, TracedLoop* loop) {
  int index = -1;
  if (getChainIndex(table, chain, &index)) return ERR_BAD_ARGUMENTS;
  for (Arr<TracedLoop*>* loops : {&table->m_firstLoop, &table->m_secondLoop}) {
    if ((*loops)[index]) continue;
    (*loops)[index] = loop;
    return ERR_SUCCESS;
  }
  return ERR_FAILURE;
}

Err getEdgeChains(ChainTracedLoops const* table, TracedLoop const* loop, Arr<PreEdgeChain const*>* out) {
  if (!out) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to getEdgeChains.");
  out->clear();
  if (table->m_firstLoop.size() != table->m_secondLoop.size()) return ERR_FAILURE;
  for (int i = 0; i < table->m_firstLoop.size(); ++i) {
    if (table->m_firstLoop[i] == loop || table->m_secondLoop[i] == loop) out->append((*table->m_pChains)[i]);
  }
  return ERR_SUCCESS;
}

// The walk

namespace {

// Serves for a single loop, which run() gives away at the end. After a leg m_vertex is the vertex
// reached and m_edge the edge that led there; after turn() m_edge is the edge to leave by.
class BoundaryWalk {
 public:
  BoundaryWalk(Face* face, Arr<VertexInfo2d> const& vertices, OwnerArr<SortedEdgesAtVertex> const& sorted,
               crs::Map<PreEdgeChain const*, int> const* chainEndVertices, crs::Map<Edge const*, int>& useCounts,
               ChainEditMaps& maps, double tol, Arr<PreEdgeChain const*>* walkedChains)
      : m_face(face),
        m_vertices(vertices),
        m_sorted(sorted),
        m_chainEndVertices(chainEndVertices),
        m_useCounts(useCounts),
        m_maps(maps),
        m_tol(tol),
        m_walkedChains(walkedChains) {}

  void watchFor(PreEdgeChain const* chain, int side) {
    m_orientedChain = chain;
    m_orientedSide = side;
  }
  bool walkedOrientedSide() const { return m_walkedOrientedSide; }

  // Take a chain from vertex 0 to vertex 1, begun at 0: walkChain() arrives at 1, turn() finds no
  // other chain and picks the boundary edge that leaves, walkBoundary() follows it to 0, and the
  // loop is closed. On failure out is not touched, but flags and use counts set on the way remain.
  Err run(int startVertex, Edge* startEdge, Owner<TracedLoop>* out) {
    if (Err const err = checkStart(*m_sorted[startVertex], startEdge)) return err;
    m_loop.reset(new TracedLoop);
    m_vertex = startVertex;
    m_edge = startEdge;
    for (;;) {
      PreEdgeChain const* const chain = getAssociatedChain(&m_maps, m_edge);
      if (chain ? walkChain(chain) : walkBoundary()) return ERR_FAILURE;
      if (m_vertex == startVertex) break;
      if (turn()) return ERR_FAILURE;
    }
    *out = std::move(m_loop);
    return ERR_SUCCESS;
  }

 private:
  // The first leg is taken without a turn(), so the start edge itself must be among the sorted
  // ends of the start vertex.
  static Err checkStart(SortedEdgesAtVertex const& ends, Edge const* startEdge) {
    for (int i = 0; i < ends.numSorted(); ++i) {
      PntOnEdge const* pnt = nullptr;
      if (ends.getSortedPntOnEdge(i, &pnt)) return ERR_FAILURE;
      if (pnt->m_pEdge == startEdge) return ERR_SUCCESS;
    }
    return ERR_BAD_ARGUMENTS;
  }

  // The side on which a chain would be walked from the current vertex, or -1.
  int getSideFromHere(PreEdgeChain const* chain) const {
    for (int side : {0, 1}) {
      auto const it = m_chainEndVertices[side].find(chain);
      if (it != m_chainEndVertices[side].end() && it->second == m_vertex) return side;
    }
    return -1;
  }

  // Afterwards the current edge is the last one walked, and the vertex its far end.
  Err walkChain(PreEdgeChain const* chain) {
    Arr<Edge*> const* const edges = getAssociatedEdgeArr(&m_maps, chain);
    if (!edges) return ERR_FAILURE;
    int const side = getSideFromHere(chain);
    if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in traceOneBoundaryLoop.");
    if (setTraceFlag(&m_maps, side, chain)) return ERR_FAILURE;
    if (m_orientedChain == chain && m_orientedSide == side) m_walkedOrientedSide = true;
    for (int i = 0, n = edges->size(); i < n; ++i) {
      // Side 1 takes the edges from the back: of three edges it walks 2, 1, 0 and records them as
      // reversed.
      m_edge = (*edges)[side == 0 ? i : n - 1 - i];
      if (!m_edge) return A_FAIL(ERR_FAILURE, 5, "pChainEdge is null.");
      // A chain edge is walked once on each side, so a count of 0 or 1 is fine here, while
      // walkBoundary() demands 0.
      if (getEdgeUseCount(m_useCounts, m_edge) > 1) return ERR_FAILURE;
      add(m_edge, /*isChainEdge=*/true, /*reversed=*/side == 1);
    }
    if (m_walkedChains) m_walkedChains->append(chain);
    // Entered at its start, on side 0, the chain is left at the vertex in map 1, and the other way
    // round.
    auto const& farEnds = m_chainEndVertices[1 - side];
    auto const farEnd = farEnds.find(chain);
    if (farEnd == farEnds.end()) return ERR_FAILURE;
    m_vertex = farEnd->second;
    return ERR_SUCCESS;
  }

  // Follows the loop of the face up to the next vertex.
  Err walkBoundary() {
    // Boundary edges that end at no vertex are passed straight through. m_edge stays on the last
    // edge added, because turn() needs it as the incoming one.
    for (;;) {
      if (getEdgeUseCount(m_useCounts, m_edge) > 0) return ERR_FAILURE;
      bool const reversed = isReversed(m_edge);
      add(m_edge, /*isChainEdge=*/false, reversed);
      int vertex = -1;
      // In the direction of the walk the far end is end 1 of an edge that runs with the loop and
      // end 0 of a reversed one.
      if (edgeEndIsVertex(m_edge, reversed ? 0 : 1, m_vertices, m_tol, &vertex)) {
        m_vertex = vertex;
        return ERR_SUCCESS;
      }
      Edge* const next = m_edge->next(m_face);
      if (!next) return ERR_SUCCESS;
      m_edge = next;
    }
  }

  // On to the first chain met clockwise from the current edge. Only where there is none the boundary goes on.
  Err turn() {
    SortedEdgesAtVertex const* const ends = m_sorted[m_vertex];
    Edge* const incoming = m_edge;
    Edge* boundaryEdge = nullptr;
    Edge* neighbour = incoming;
    for (int i = 0; i < ends->numPnts(); ++i) {
      double param = 0;
      if (getNextEdgeAndParamAtVertex(neighbour, ends, /*dir=*/1, &neighbour, &param)) return ERR_FAILURE;
      if (neighbour == incoming) continue;
      if (PreEdgeChain const* const chain = getAssociatedChain(&m_maps, neighbour)) {
        int const side = getSideFromHere(chain);
        // A chain that was walked on this side already, or has no end here, is not skipped in
        // favour of a later edge: the walk fails.
        if (side < 0 || isTraceFlagSet(&m_maps, side, chain)) return ERR_FAILURE;
        m_edge = neighbour;
        return ERR_SUCCESS;
      }
      // Below 0.5 the edge has its start at this vertex. The loop leaves along it if it runs
      // forward from there (0, not reversed) or backward from its end (1, reversed); otherwise it
      // arrives here.
      bool const loopLeavesAlong = (param < 0.5) != isReversed(neighbour);
      // Remembered without stopping, as a chain met later in the round still takes precedence.
      if (!boundaryEdge && loopLeavesAlong) boundaryEdge = neighbour;
    }
    m_edge = boundaryEdge;
    return boundaryEdge ? ERR_SUCCESS : ERR_FAILURE;
  }

  bool isReversed(Edge const* edge) const {
    int const side = edge->getSide(m_face);
    A_REQUIRE(side >= 0, false);
    return !edgeRunsWithLoop(edge, side);
  }

  void add(Edge* edge, bool isChainEdge, bool reversed) {
    m_loop->addEdge(edge, isChainEdge, reversed);
    incrementEdgeUseCount(m_useCounts, edge);
  }

  Face* m_face;
  Arr<VertexInfo2d> const& m_vertices;
  OwnerArr<SortedEdgesAtVertex> const& m_sorted;
  crs::Map<PreEdgeChain const*, int> const* m_chainEndVertices;
  crs::Map<Edge const*, int>& m_useCounts;
  ChainEditMaps& m_maps;
  double m_tol;
  Arr<PreEdgeChain const*>* m_walkedChains;

  PreEdgeChain const* m_orientedChain = nullptr;
  int m_orientedSide = -1;
  bool m_walkedOrientedSide = false;

  Owner<TracedLoop> m_loop;
  int m_vertex = -1;
  Edge* m_edge = nullptr;
};

}

Err traceOneBoundaryLoop(int startVertex, Edge* startEdge, Face* face, Arr<VertexInfo2d>* vertices,
                         OwnerArr<SortedEdgesAtVertex>* sortedEdges,
                         crs::Map<PreEdgeChain const*, int>* chainEndVertices, crs::Map<Edge const*, int>* useCounts,
                         ChainEditMaps* maps, double tol, Owner<TracedLoop>* out,
                         Arr<PreEdgeChain const*>* walkedChains, PreEdgeChain const* orientedChain, int orientedSide,
                         bool* walksOrientedSide) {
  // These two are reset before the arguments are checked, so that they are defined after an early
  // return as well.
  if (walkedChains) walkedChains->clear();
  if (walksOrientedSide) *walksOrientedSide = false;
  if (!startEdge || !face || !maps || !out || !useCounts) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to traceOneBoundaryLoop.");
  }
  BoundaryWalk walk(face, *vertices, *sortedEdges, chainEndVertices, *useCounts, *maps, tol, walkedChains);
  if (orientedChain && (orientedSide == 0 || orientedSide == 1)) walk.watchFor(orientedChain, orientedSide);
  Err const err = walk.run(startVertex, startEdge, out);
  if (walksOrientedSide) *walksOrientedSide = walk.walkedOrientedSide();
  return err;
}

// Which clockwise loops remain

// Whether the region that the loop bounds is cut off from the one beyond the chain for good.
static Err chainKeepsHole(Face const* face, ChainTracedLoops const* table, TracedLoop const* loop,
                          PreEdgeChain const* chain, crs::Set<TracedLoop const*> const& cwLoops, bool isOrientedLoop,
                          bool testNesting, bool* keeps) {
  int index = -1;
  if (getChainIndex(table, chain, &index)) return ERR_FAILURE;
  TracedLoop const* const first = table->m_firstLoop[index];
  // A loop that holds both slots gets itself here and then counts as its own clockwise neighbour
  // below.
  TracedLoop const* const beyond = first == loop ? table->m_secondLoop[index] : first;
  if (cwLoops.count(beyond)) {
    *keeps = isOrientedLoop;
    return ERR_SUCCESS;
  }
  *keeps = true;
  // Without the nesting test a neighbour that is not clockwise is enough, even an empty slot. With
  // the test an empty slot is an error.
  if (!testNesting) return ERR_SUCCESS;
  bool isInside = false;
  if (!beyond || beyond->containsTracedLoop(loop, face, &isInside)) return ERR_FAILURE;
  *keeps = !isInside;
  return ERR_SUCCESS;
}

// The decisions are made before the first removal, so an error leaves cwLoops as it was, and a
// loop about to go still counts as clockwise for its neighbours. A loop that runs on no chain is
// never marked and goes too. The table is not updated and still names the removed loops.
Err filterCwTracedLoops(Face* face, OwnerArr<TracedLoop>* cwLoops, ChainTracedLoops const* table,
                        TracedLoop const* orientedLoop, bool testNesting) {
  if (!face || !orientedLoop) return ERR_BAD_ARGUMENTS;
  crs::Set<TracedLoop const*> all;
  for (int i = 0; i < cwLoops->size(); ++i) all.insert((*cwLoops)[i]);
  Arr<bool> keeps(cwLoops->size());
  for (int i = 0; i < cwLoops->size(); ++i) {
    TracedLoop const* const loop = (*cwLoops)[i];
    Arr<PreEdgeChain const*> chains;
    if (getEdgeChains(table, loop, &chains)) return ERR_FAILURE;
    // One chain is enough.
    for (int k = 0; k < chains.size() && !keeps[i]; ++k) {
      if (chainKeepsHole(face, table, loop, chains[k], all, loop == orientedLoop, testNesting, &keeps[i])) {
        return ERR_FAILURE;
      }
    }
  }
  // From the back, so that the indices still to come stay valid: with 1 and 3 to go out of four
  // loops, removing 1 first would move 3 to 2.
  for (int i = cwLoops->size() - 1; i >= 0; --i) {
    if (!keeps[i]) cwLoops->remove(i);
  }
  return ERR_SUCCESS;
}
