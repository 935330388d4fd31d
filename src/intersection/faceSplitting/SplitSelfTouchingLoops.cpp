/*
 * Finds the points that a closed outer loop passes more than once and deals its edges out to
 * several loops, one for each region between two passes. A splitter first projects the edge starts
 * onto the edges that aren't their neighbours, splits an edge that is touched between its ends,
 * and gathers the edge ends at such points in IntVertex records. Only after this search are the
 * ends marked as incoming or outgoing, the vertices sorted and the edges moved, because a split
 * can still change earlier records. The vertices are then handled in turn, each working on the
 * loops left by those before it.
 */
#include "intersection/faceSplitting/SplitSelfTouchingLoops.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "intersection/PntOnEdge.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/NeighbourAtEnd.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "SplitFacesWithGeom_QandD";

namespace {

// The loop that is cut counts too, so a vertex must end up with 2 to 99 loops.
constexpr int MAX_LOOPS_AT_VERTEX = 99;
constexpr int MAX_EDGES_IN_LOOP = 9998;

// The end of an edge at a vertex.
struct IntVertexEdge {
  PntOnEdge m_pntOnEdge;
  bool m_isIncoming = true;  // the loop arrives along the edge
};

// A point that the loop passes more than once.
class IntVertex {
 public:
  explicit IntVertex(XYZ const& xyz) : m_xyz(xyz) {}

  // An edge is recorded once at most. Answers whether it is new.
  bool addEdge(PntOnEdge const& pnt) {
    if (findEdge(pnt.m_pEdge)) return false;
    m_edgesAtVertex.push_back({pnt});
    return true;
  }

  IntVertexEdge const* findEdge(Edge const* edge) const {
    for (IntVertexEdge const& record : m_edgesAtVertex)
      if (record.m_pntOnEdge.m_pEdge == edge) return &record;
    return nullptr;
  }

  // The old edge was split at s.
  Err updateEdgesAfterSplit(Edge const* old, double s, Edge* first, Edge* second) {
    for (IntVertexEdge& record : m_edgesAtVertex) {
      PntOnEdge& pnt = record.m_pntOnEdge;
      if (pnt.m_pEdge != old) continue;
      double const t = pnt.m_edgeParam;
      // A point this close to the cut can't be assigned to one piece or the other.
      if (std::abs(t - s) <= DOUBLE_EPS)
        return A_FAIL(ERR_FAILURE, 5, "Internal error: nearly coincident IntVertexes.");
      // Each piece has its own parameters from 0 to 1. With s = 0.4, an end at t = 0 stays at 0 on
      // the first piece, and one at t = 1 becomes (1 - 0.4) / 0.6 = 1 on the second.
      pnt.m_pEdge = t < s ? first : second;
      pnt.m_edgeParam = t < s ? t / s : (t - s) / (1 - s);
    }
    return ERR_SUCCESS;
  }

  int findMinEdgeTag() const {
    int minTag = std::numeric_limits<int>::max();
    for (IntVertexEdge const& record : m_edgesAtVertex) minTag = std::min(minTag, record.m_pntOnEdge.m_pEdge->getTag());
    return minTag;
  }

  XYZ m_xyz;
  std::vector<IntVertexEdge> m_edgesAtVertex;
  int m_minEdgeTag = 0;
};

// Serves one loop of one face and for one call of splitLoop, as the vertices gathered aren't
// cleared again.
class SelfIntersectingEdgeLoopSplitter {
 public:
  SelfIntersectingEdgeLoopSplitter(Geometry& geom, Face* face, EdgeLoop* loop)
      : m_geom(geom), m_face(face), m_loop(loop), m_eps(geom.getVertexTol()) {}

  // loops receives those that the splits touch or make.
  Err splitLoop(crs::Set<EdgeLoop*>* loops, bool* didSplit) {
    for (EdgeLoopIter it(m_loop); !it.isDone(); it.increment()) {
      if (findPlacesOfVertex(it.data(), didSplit)) return ERR_FAILURE;
    }
    computeIncomingFlags();
    // Sorting has to wait until the search is over, which refers to the vertices by their index.
    sortIntVertices();
    for (IntVertex const& vertex : m_intVertices) {
      *didSplit = true;
      if (splitLoopAtVertex(vertex, loops)) return ERR_FAILURE;
    }
    // Looks at all loops of the face, not just at those that were touched or made here.
    for (EdgeLoop const* loop = m_face->getFirstLoop(); loop; loop = loop->nextLoop()) {
      if (!loop->first() || loop->isOpen())
        return A_FAIL(ERR_FAILURE, 5, "splitSelfIntersectingEdgeLoopsOfFace left an empty or open EdgeLoop.");
    }
    return ERR_SUCCESS;
  }

 private:
  bool runsForward(Edge const* edge) const { return edgeRunsWithLoop(edge, edge->getSide(m_face)); }

  // Looks for the start of the edge on all edges that aren't its neighbours.
  Err findPlacesOfVertex(Edge* edge, bool* didSplit) {
    XYZ start;
    if (edge->evalxyz(0, m_face, start, nullptr, nullptr))
      return A_FAIL(ERR_FAILURE, 5, "Edge::evalxyz failed in SelfIntersectingEdgeLoopSplitter::splitLoop.");
    Edge const *const prev = edge->prev(m_face), *const next = edge->next(m_face);
    if (!prev || !next) return A_FAIL(ERR_FAILURE, 5, "Null prev/next edge.");

    for (EdgeLoopIter it(m_loop); !it.isDone(); it.increment()) {
      Edge* const other = it.data();
      // The neighbours meet this edge at its ends anyway. Without this test the ordinary corner
      // shared with prev would count as a touch.
      if (other == edge || other == prev || other == next) continue;
      int const side = other->getSide(m_face);
      if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistent topology.");
      double t, dist;
      EdgePnt pnt;
      if (other->projectPnt(start, &t, &pnt, &dist))
        return A_FAIL(ERR_FAILURE, 5, "Edge::projectPnt failed in SelfIntersectingEdgeLoopSplitter::splitLoop.");
      if (dist > m_eps) continue;

      int const vertexIdx = findOrAddIntVertex(start);
      // Records the end at which the loop enters the edge, parameter 0 if it runs with the loop
      // and 1 if against it, together with the end of the edge before it.
      if (addEdgeAndNeighborToVertex(edge, /*atStartOfEdge=*/runsForward(edge), vertexIdx)) return ERR_FAILURE;
      // A touch at an end needs no split, just the second pair of ends. With the pair recorded
      // above that makes four, the least that checkEdgesAtVertex accepts.
      WhichEnd const end = isEndpointOfEdge(pnt, other, m_eps, side);
      if (end != NOT_AN_ENDPOINT) {
        if (addEdgeAndNeighborToVertex(other, end == START_OF_EDGE, vertexIdx)) return ERR_FAILURE;
        continue;
      }
      *didSplit = true;
      if (splitEdgeAtVertex(other, t, pnt, vertexIdx)) return ERR_FAILURE;
      // The new piece comes next, unless the edge runs backwards.
      if (runsForward(other)) it.increment();
      // Skipping the new piece may have reached the end, and the loop header must not advance the
      // iterator beyond that.
      if (it.isDone()) break;
    }
    return ERR_SUCCESS;
  }

  int findOrAddIntVertex(XYZ const& pnt) {
    int const n = static_cast<int>(m_intVertices.size());
    // The first vertex within the tolerance is taken, so a touch that is found from both sides, or
    // by several edges, ends up in one vertex. Its position stays that of the point found first.
    int i = 0;
    while (i < n && vecDistSqr(m_intVertices[i].m_xyz, pnt) > m_eps * m_eps) ++i;
    if (i == n) m_intVertices.emplace_back(pnt);
    return i;
  }

  // Records the end of the edge at the vertex, and that of the edge before or behind it in the loop.
  Err addEdgeAndNeighborToVertex(Edge* edge, bool atStartOfEdge, int vertexIdx, bool* bothAreNew = nullptr) {
    PntOnConstEdge const neighbor = getNeighbourAtEnd(edge, atStartOfEdge ? START_OF_EDGE : END_OF_EDGE, m_face);
    if (!neighbor.m_pEdge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
    IntVertex& vertex = m_intVertices[vertexIdx];
    PntOnEdge const pnt(edge, atStartOfEdge ? 0 : 1, atStartOfEdge ? edge->m_first : edge->m_last);
    bool const edgeIsNew = vertex.addEdge(pnt);
    // Called before the results are combined, since within the && it would be skipped whenever the
    // edge itself was known already.
    bool const neighborIsNew = vertex.addEdge(neighbor);
    if (bothAreNew) *bothAreNew = edgeIsNew && neighborIsNew;
    return ERR_SUCCESS;
  }

  Err splitEdgeAtVertex(Edge* edge, double t, EdgePnt const& pnt, int vertexIdx) {
    Edge *first = nullptr, *second = nullptr;
    // The first piece takes over the old Edge object. Records of the old start therefore keep
    // their pointer, while those of the old end have to be led to the second piece.
    if (edge->split(t, pnt, &m_geom, &first, &second, /*copyTag=*/false, /*reuseThisAsEdge1=*/true, /*hist1=*/nullptr,
                    /*hist2=*/nullptr))
      return A_FAIL(ERR_FAILURE, 5, "Edge::split failed in SelfIntersectingEdgeLoopSplitter::splitLoop.");
    bool bothAreNew;
    // The neighbour at the end of the first piece is the second one, so a single call records both
    // sides of the cut. If either was there before, the old edge already had an end at this
    // vertex.
    if (addEdgeAndNeighborToVertex(first, /*atStartOfEdge=*/false, vertexIdx, &bothAreNew)) return ERR_FAILURE;
    if (!bothAreNew) return A_FAIL(ERR_FAILURE, 5, "Expected new edges to be added to IntVertex.");
    // The vertex of the cut is left out: it holds the new ends already, and its record of the
    // first piece at parameter 1 would be mistaken for the old end and moved to the second.
    for (int i = 0; i < static_cast<int>(m_intVertices.size()); ++i) {
      if (i != vertexIdx && m_intVertices[i].updateEdgesAfterSplit(edge, t, first, second)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  void computeIncomingFlags() {
    for (IntVertex& vertex : m_intVertices) {
      for (IntVertexEdge& record : vertex.m_edgesAtVertex) {
        double const t = record.m_pntOnEdge.m_edgeParam;
        if (std::min(std::abs(t), std::abs(t - 1)) > DOUBLE_EPS) A_WARN(5, "Bad edge parameter?");
        // An edge that runs with the loop arrives with its end, one that runs against it with its
        // start. So t = 1 on a forward edge is incoming, and t = 1 on a backward edge is outgoing.
        record.m_isIncoming = runsForward(record.m_pntOnEdge.m_pEdge) == (t >= 0.5);
      }
    }
  }

  // The order decides which loop keeps which region.
  void sortIntVertices() {
    for (IntVertex& vertex : m_intVertices) vertex.m_minEdgeTag = vertex.findMinEdgeTag();
    // An edge between two vertices is recorded at both and can give them the same smallest tag.
    // The stable sort then keeps the order in which they were found.
    std::stable_sort(m_intVertices.begin(), m_intVertices.end(),
                     [](IntVertex const& a, IntVertex const& b) { return a.m_minEdgeTag < b.m_minEdgeTag; });
  }

  // The loop keeps the region that starts with the first edge of the vertex, the others get loops of their own.
  Err splitLoopAtVertex(IntVertex const& vertex, crs::Set<EdgeLoop*>* loops) {
    if (checkEdgesAtVertex(vertex)) return ERR_FAILURE;
    // The front record is an outgoing one, because a new vertex is first filled by
    // findPlacesOfVertex with the end where the loop enters an edge.
    Edge* start = vertex.m_edgesAtVertex.front().m_pntOnEdge.m_pEdge;
    Edge const* const lastEnd = start->prev(m_face);
    if (!lastEnd) return A_FAIL(ERR_FAILURE, 5, "Null edge in IntVertex or EdgeLoop.");
    // Asked of the edge, as a split at an earlier vertex may have moved it out of m_loop.
    EdgeLoop* const loop = start->getLoop(m_face);
    if (!loop || loop->isOpen()) return A_FAIL(ERR_FAILURE, 5, "Null or open EdgeLoop.");
    loops->insert(loop);

    // Take a ring a b c d e f that passes the vertex before a and before d. From a the region ends
    // at c, which isn't lastEnd f, so d, e and f move to a new loop and a b c remain. From d the
    // region ends at f, and the work is done with numLoops = 2.
    for (int numLoops = 1; numLoops <= MAX_LOOPS_AT_VERTEX + 1; ++numLoops) {
      Edge* const end = findEndOfRegion(vertex, start);
      if (!end) return ERR_FAILURE;
      if (end == lastEnd) {
        // If the first region already ends at lastEnd, the loop passes the vertex just once and
        // there is nothing to cut, which contradicts the records.
        if (numLoops == 1 || numLoops > MAX_LOOPS_AT_VERTEX) break;
        // Done once at the end, since the edges were moved without updating any envelopes.
        m_face->updateEnvelope(/*updateLoops=*/true);
        return ERR_SUCCESS;
      }
      Edge* const nextStart = end->next(m_face);
      if (!nextStart) return A_FAIL(ERR_FAILURE, 5, "Null Edge in EdgeLoop.");
      EdgeLoop* const newLoop = m_face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
      loops->insert(newLoop);
      if (moveEdges(nextStart, start, newLoop)) return ERR_FAILURE;
      start = nextStart;
    }
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency or possible infinite program loop in splitLoopAtVertex.");
  }

  static Err checkEdgesAtVertex(IntVertex const& vertex) {
    std::vector<IntVertexEdge> const& records = vertex.m_edgesAtVertex;
    // Each pass of the loop brings an incoming and an outgoing end, and it takes two passes to
    // touch.
    if (records.size() < 4 || records.size() % 2 != 0)
      return A_FAIL(ERR_FAILURE, 5, "Unexpected number of edges for IntVertex.");
    bool hasOutgoingEdge = false;
    for (IntVertexEdge const& record : records) {
      if (record.m_isIncoming) continue;
      if (record.m_pntOnEdge.m_pEdge->getTag() == -1) return A_FAIL(ERR_FAILURE, 5, "Unset edge tag.");
      hasOutgoingEdge = true;
    }
    if (!hasOutgoingEdge) return A_FAIL(ERR_FAILURE, 5, "splitLoopAtVertex found no outgoing edges.");
    return ERR_SUCCESS;
  }

  // The first edge behind the start along which the loop comes back to the vertex; null, with a warning, if there is none.
  Edge* findEndOfRegion(IntVertex const& vertex, Edge* start) const {
    Edge* edge = start->next(m_face);
    // count is the position of the edge within the region, where the start is number 1. The limit
    // ends the walk if the links never lead back to the start.
    for (int count = 2; edge && edge != start && count <= MAX_EDGES_IN_LOOP + 1; ++count, edge = edge->next(m_face)) {
      IntVertexEdge const* const record = vertex.findEdge(edge);
      if (record && record->m_isIncoming) return edge;
    }
    return A_FAIL(nullptr, 5, "Error or possible infinite program loop in splitLoopAtVertex.");
  }

  // Those from first up to the end of the ring or to the one given.
  Err moveEdges(Edge* first, Edge const* stop, EdgeLoop* newLoop) {
    int numMoved = 0;
    for (Edge* edge = first; edge && edge != stop && numMoved <= MAX_EDGES_IN_LOOP; ++numMoved) {
      // Must be read first, because removing the edge takes it out of the ring.
      Edge* const next = edge->next(m_face);
      edge->removeFromLoop(m_face, /*updateFaceEnvelope=*/false);
      newLoop->append(edge, /*updateEnvelopes=*/false);
      edge = next;
    }
    if (numMoved >= 1 && numMoved <= MAX_EDGES_IN_LOOP) return ERR_SUCCESS;
    return A_FAIL(ERR_FAILURE, 5, "Error or possible infinite program loop in splitLoopAtVertex.");
  }

  Geometry& m_geom;
  Face* const m_face;
  EdgeLoop* const m_loop;
  double const m_eps;
  std::vector<IntVertex> m_intVertices;
};

// The closed loops, if all of these are outer ones.
Err listOuterLoops(Face* face, std::vector<EdgeLoop*>* loops) {
  bool hasEmptyLoop = false, hasInnerLoop = false;
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (!loop->first()) {
      hasEmptyLoop = true;
    } else if (loop->isOpen()) {
      A_WARN(5, "Ignoring open EdgeLoop in splitSelfIntersectingEdgeLoopsOfFace.");
    } else {
      if (!loop->shouldBeCCW(/*face=*/nullptr)) hasInnerLoop = true;
      loops->push_back(loop);
    }
  }
  if (hasEmptyLoop) return A_FAIL(ERR_FAILURE, 5, "Empty EdgeLoop(s) in splitSelfIntersectingEdgeLoopsOfFace.");
  if (hasInnerLoop)
    return A_FAIL(ERR_FAILURE, 5, "splitSelfIntersectingEdgeLoopsOfFace cannot handle faces with inner EdgeLoops.");
  return ERR_SUCCESS;
}

}

Err splitSelfIntersectingEdgeLoopsOfFace(Face* pFace, Geometry* pGeom,
                                         crs::Map<EdgeLoop*, crs::Set<EdgeLoop*>>* pLoopMap, bool* pDidSplit) {
  if (pLoopMap) pLoopMap->clear();
  if (pDidSplit) *pDidSplit = false;
  if (!pFace || !pGeom) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for splitSelfIntersectingEdgeLoopsOfFace.");
  // Listed before any split, so that the loops added to the face meanwhile aren't split in their
  // turn.
  std::vector<EdgeLoop*> loops;
  if (listOuterLoops(pFace, &loops)) return ERR_FAILURE;
  for (EdgeLoop* loop : loops) {
    crs::Set<EdgeLoop*> scratch;
    bool didSplit = false;
    // With a map, a loop that needs no split still gets an entry, with an empty set.
    Err const err = SelfIntersectingEdgeLoopSplitter(*pGeom, pFace, loop)
                        .splitLoop(pLoopMap ? &(*pLoopMap)[loop] : &scratch, &didSplit);
    // Passed on before the error is looked at, since edges may have been split before the failure.
    if (didSplit && pDidSplit) *pDidSplit = true;
    if (err) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}
