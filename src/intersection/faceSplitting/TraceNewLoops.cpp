/*
 * Finds the regions of a cut face by walking along their borders. traceNewLoops sorts the edge
 * ends around each vertex, takes neighbouring ends as the possible corner of a region and starts a
 * walk there, which LoopWalk continues from vertex to vertex until it has run along the closing
 * edge. The use counts are shared by all walks and tell which edges are still available. The
 * vertices and their sorted ends are parallel arrays, so an index found in one is valid in the
 * other.
 */
#include "intersection/faceSplitting/TraceNewLoops.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeEditing/VertexInfo2d.h"
#include "intersection/faceSplitting/EdgeEndIsVertex.h"
#include "intersection/faceSplitting/SortedEdgesAtVertex.h"
#include "intersection/faceSplitting/TracedLoop.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceInt";

// A new edge borders a region on each side.
static bool isUsedUp(Edge const* edge, ChainEdgeMaps const* maps, crs::Map<Edge const*, int> const& useCounts) {
  // Having a chain is what marks an edge as new. A boundary edge has the face on one side and is
  // used up after a single walk.
  return getEdgeUseCount(useCounts, edge) >= (getAssociatedChain(maps, edge) ? 2 : 1);
}

// Finding the regions

bool edgesAtVertexDetermineRegion(Edge const* edge1, double param1, Edge const* edge2, double param2, Face const* face,
                                  ChainEdgeMaps const* maps) {
  if (!edge1 || !edge2 || !face) return A_FAIL(false, 5, "Bad input to edgesAtVertexDetermineRegion.");
  // A chain runs through the inside of the face, so there is face on both sides of it.
  if (getAssociatedChain(maps, edge1) || getAssociatedChain(maps, edge2)) return true;
  auto const loopLeavesAlong = [face](Edge const* edge, double param) {
    // The loop leaves along an edge that it runs with at parameter 0, and along one that it runs
    // against at parameter 1.
    return edgeRunsWithLoop(edge, edge->getSide(face)) == (param < 0.5);
  };
  bool const leaves1 = loopLeavesAlong(edge1, param1), leaves2 = loopLeavesAlong(edge2, param2);
  if (leaves1 == leaves2) A_WARN(5, "edgesAtVertexDetermineRegion: both edges have same direction.");
  // At the lower left corner of a counter-clockwise square the loop leaves to the right and
  // arrives from above. Turning counter-clockwise from the first to the second sweeps the inside,
  // whereas the opposite order sweeps the outside.
  return leaves1 && !leaves2;
}

Err traceNewLoops(Face* face, Arr<VertexInfo2d> const& vertices,
                  crs::Map<PreEdgeChain const*, int> const* chainVertices, ChainEdgeMaps const* maps, double tol,
                  OwnerArr<TracedLoop>* ccwLoops, OwnerArr<TracedLoop>* cwLoops) {
  if (!face || !maps || !ccwLoops || !cwLoops) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to traceNewLoops.");
  ccwLoops->clear();
  cwLoops->clear();
  OwnerArr<SortedEdgesAtVertex> sorted;
  for (VertexInfo2d const& vertex : vertices) sorted.append(new SortedEdgesAtVertex(vertex, face));

  crs::Map<Edge const*, int> useCounts;
  for (int i = 0; i < sorted.size(); ++i) {
    SortedEdgesAtVertex const& ends = *sorted[i];
    // A vertex without order fails at the first question.
    for (int j = 0; j == 0 || j < ends.numSorted(); ++j) {
      PntOnEdge const *pnt = nullptr, *next = nullptr;
      if (ends.getSortedPntOnEdge(j, &pnt)) return ERR_FAILURE;
      if (isUsedUp(pnt->m_pEdge, maps, useCounts)) continue;
      // The last end is paired with the first, which closes the circle around the vertex.
      if (ends.getSortedPntOnEdge((j + 1) % ends.numSorted(), &next)) return ERR_FAILURE;
      if (isUsedUp(next->m_pEdge, maps, useCounts)) continue;
      if (!edgesAtVertexDetermineRegion(pnt->m_pEdge, pnt->m_edgeParam, next->m_pEdge, next->m_edgeParam, face, maps)) {
        continue;
      }
      Owner<TracedLoop> loop;
      // The walk sets out along the first end of the corner and must come back along the second.
      if (traceOneLoop(face, pnt->m_pEdge, pnt->m_edgeParam, next->m_pEdge, /*dir=*/1, vertices, sorted, chainVertices,
                       maps, tol, &useCounts, &loop)) {
        return ERR_FAILURE;
      }
      (loop->isCcwOnFace(face) ? ccwLoops : cwLoops)->append(std::move(loop));
    }
  }
  return ERR_SUCCESS;
}

// Walking around one

namespace {

class LoopWalk {
 public:
  LoopWalk(Face* face, Arr<VertexInfo2d> const& vertices, OwnerArr<SortedEdgesAtVertex> const& sorted, int dir,
           crs::Map<PreEdgeChain const*, int> const* chainVertices, ChainEdgeMaps const* maps, double tol,
           crs::Map<Edge const*, int>& useCounts)
      : m_face(face),
        m_vertices(vertices),
        m_sorted(sorted),
        m_dir(dir),
        m_chainVertices(chainVertices),
        m_maps(maps),
        m_tol(tol),
        m_useCounts(useCounts) {}

  Err run(Edge* startEdge, double startParam, Edge const* closingEdge, Owner<TracedLoop>* out) {
    int const startVertex = findVertex(startEdge, startParam);
    if (startVertex < 0) return ERR_BAD_ARGUMENTS;
    // The loop is handed over only when it is closed, so a failed walk leaves out untouched. The
    // use counts it has added remain, though.
    m_loop.reset(new TracedLoop);
    m_edge = startEdge;
    m_param = startParam;
    for (;;) {
      PreEdgeChain const* const chain = getAssociatedChain(m_maps, m_edge);
      if (isUsedUp(m_edge, m_maps, m_useCounts)) {
        return A_FAIL(ERR_FAILURE, 5, "traceNewLoops: Edge not available for loop tracing.");
      }
      if (chain) {
        if (addChain(chain)) return ERR_FAILURE;
      } else {
        add(m_edge, /*isChainEdge=*/false, m_edge->isFlipped());
      }
      // Tested after the edge was added, so the closing edge is part of the loop. If it belongs to
      // a chain, it has to be the last one walked there.
      if (m_edge == closingEdge) break;
      if (chain ? leaveChain(chain) : leaveBoundaryEdge()) return ERR_FAILURE;
      // Being back at the start vertex without having used the closing edge means that the walk
      // has missed its corner.
      if (findVertex(m_edge, m_param) == startVertex) return ERR_FAILURE;
    }
    *out = std::move(m_loop);
    return ERR_SUCCESS;
  }

 private:
  int findVertex(Edge const* edge, double param) const {
    int index = -1;
    (void)edgeEndIsVertex(edge, param, m_vertices, m_tol, &index);
    return index;
  }

  void add(Edge* edge, bool isChainEdge, bool reversed) {
    m_loop->addEdge(edge, isChainEdge, reversed);
    incrementEdgeUseCount(m_useCounts, edge);
  }

  // Afterwards the current edge is the one at the far end of the chain.
  Err addChain(PreEdgeChain const* chain) {
    Arr<Edge*> const* const edges = getAssociatedEdgeArr(m_maps, chain);
    // A chain may serve two regions but not the same one twice, so a walk that comes back along it
    // fails.
    if (!edges || !m_walkedChains.insert(chain).second) return ERR_FAILURE;
    // Entered at the far end, edges e0 e1 e2 are walked as e2 e1 e0, and e0 is then the current
    // edge. m_param stays as it is, because it applies to each edge of the chain alike.
    bool const reversed = m_param > 0.5;
    for (int i = 0, n = edges->size(); i < n; ++i) {
      m_edge = (*edges)[reversed ? n - 1 - i : i];
      if (!m_edge) return A_FAIL(ERR_FAILURE, 5, "pChainEdge is null.");
      add(m_edge, /*isChainEdge=*/true, reversed);
    }
    return ERR_SUCCESS;
  }

  Err leaveChain(PreEdgeChain const* chain) {
    // A chain entered at its start is left at its end, whose vertex is in the second map, and the
    // other way round.
    auto const& farEnds = m_chainVertices[m_param < 0.5 ? 1 : 0];
    auto const it = farEnds.find(chain);
    return it == farEnds.end() ? ERR_FAILURE : turnAt(it->second);
  }

  Err leaveBoundaryEdge() {
    // The walk leaves at the end opposite to the one where it entered.
    int const vertex = findVertex(m_edge, 1 - m_param);
    if (vertex >= 0) return turnAt(vertex) ? A_FAIL(ERR_FAILURE, 5, "Cannot get next edge.") : ERR_SUCCESS;
    // There is no vertex at this end, so no chain meets the boundary here and the walk follows the
    // old loop.
    m_edge = m_edge->next(m_face);
    if (!m_edge) return ERR_FAILURE;
    m_param = edgeRunsWithLoop(m_edge, m_edge->getSide(m_face)) ? 0 : 1;
    return ERR_SUCCESS;
  }

  Err turnAt(int vertex) {
    Edge* next = nullptr;
    // Needs the edge by which the walk arrives and gives the one by which it goes on, with the
    // parameter where that is entered.
    if (getNextEdgeAndParamAtVertex(m_edge, m_sorted[vertex], m_dir, &next, &m_param)) return ERR_FAILURE;
    m_edge = next;
    return ERR_SUCCESS;
  }

  Face* m_face;
  Arr<VertexInfo2d> const& m_vertices;
  OwnerArr<SortedEdgesAtVertex> const& m_sorted;
  int m_dir;
  crs::Map<PreEdgeChain const*, int> const* m_chainVertices;
  ChainEdgeMaps const* m_maps;
  double m_tol;
  // Belongs to the caller, so that the uses add up over several walks.
  crs::Map<Edge const*, int>& m_useCounts;

  Owner<TracedLoop> m_loop;
  crs::Set<PreEdgeChain const*> m_walkedChains;
  Edge* m_edge = nullptr;
  double m_param = 0;  // where the walk enters the edge
};

}

Err traceOneLoop(Face* face, Edge* startEdge, double startParam, Edge* closingEdge, int dir,
                 Arr<VertexInfo2d> const& vertices, OwnerArr<SortedEdgesAtVertex> const& sorted,
                 crs::Map<PreEdgeChain const*, int> const* chainVertices, ChainEdgeMaps const* maps, double tol,
                 crs::Map<Edge const*, int>* useCounts, Owner<TracedLoop>* out) {
  if (!face || !startEdge || !closingEdge || !maps || !useCounts) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to traceOneLoop.");
  }
  return LoopWalk(face, vertices, sorted, dir, chainVertices, maps, tol, *useCounts)
      .run(startEdge, startParam, closingEdge, out);
}
