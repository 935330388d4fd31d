/*
 * Turns the links between edges into loops. For each edge not yet visited, rebuildEdgeLoops finds
 * the whole chain it belongs to, heads it with a new loop, then walks that loop to mark its edges
 * as visited and count their segments. A closed chain with too few segments is taken apart again
 * at once. The links must be set beforehand, since they alone decide which edges belong together.
 */
#include "faceops/repair/RebuildEdgeLoops.h"

#include <unordered_set>

#include "basalt/diagnostics/Reports.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

constexpr int MIN_SEGMENTS = 3;  // of a closed loop that encloses something

// Edges linked one to the next on a face.
struct Chain {
  Edge* m_first = nullptr;
  Edge* m_last = nullptr;
  bool m_isOpen = false;
};

Err reportCorruptTopology() { return A_FAIL(ERR_TOPOLOGY, 8, "Corrupt topology in rebuildEdgeLoops."); }

bool isOnFace(Edge const* edge, Face const* face) { return edge && edge->getSide(face) >= 0; }

// Follows the links until they end or lead back to the start. A second edge follows at half the speed, and is met in a
// circle that misses the start.
Err findLastEdge(Edge* start, Face const* face, Edge** last) {
  *last = start;
  Edge* slow = start;
  Edge* fast = start->next(face);
  // The slow edge moves in every second round. For links S to A, A to B and B back to A, the
  // second round brings it to A just as the fast one is about to step from B to A, and the search
  // fails instead of circling.
  for (bool slowMoves = false; fast && fast != start; slowMoves = !slowMoves) {
    if (!isOnFace(fast, face)) return reportCorruptTopology();
    Edge* const after = fast->next(face);
    if (after == fast) return A_FAIL(ERR_FAILURE, 5, "Edge links to itself in rebuildEdgeLoops.");
    if (slowMoves) {
      slow = slow->next(face);
      if (!slow) return A_FAIL(ERR_FAILURE, 5, "Unexpected: pSlowlyIncrementedNextEdge.");
      if (slow == after) return A_FAIL(ERR_FAILURE, 5, "Infinite loop; topology is corrupt.");
    }
    *last = fast;
    fast = after;
  }
  return ERR_SUCCESS;
}

// Follows the links back until they end. Where they don't mirror those ahead, they or the new loop may be a circle without
// end.
Err findFirstEdge(Edge* start, Face const* face, Edge** first) {
  *first = start;
  while (Edge* const before = (*first)->prev(face)) {
    if (!isOnFace(before, face) || before->next(face) != *first) return reportCorruptTopology();
    *first = before;
  }
  return ERR_SUCCESS;
}

// A single edge that is linked to itself is an open chain.
Err findChain(Edge* start, Face const* face, Chain* chain) {
  chain->m_first = start;
  if (Err err = findLastEdge(start, face, &chain->m_last)) return err;
  // The search ends well only where the links end or return to the start, so an edge beyond the
  // last one is the start itself, and any edge can head a closed chain. In an open one the start
  // may lie in the middle: from B in A, B, C the last is C, and the way back leads to A.
  Edge const* const beyond = chain->m_last->next(face);
  chain->m_isOpen = !beyond || chain->m_last == start;
  return beyond ? ERR_SUCCESS : findFirstEdge(start, face, &chain->m_first);
}

EdgeLoop* addLoopForChain(Chain const& chain, Face* face) {
  // The loop object itself becomes a member of the ring, between the last edge and the first, even
  // when the chain is open. The links are complete before the envelope is updated.
  auto* const loop = new EdgeLoop(face, chain.m_isOpen);
  face->appendLoop(loop);
  loop->setNext(chain.m_first);
  loop->setPrev(chain.m_last);
  chain.m_last->setNext(loop, face);
  chain.m_first->setPrev(loop, face);
  loop->updateEnvelope();
  return loop;
}

// The edge keeps its other face, on side 0.
void takeEdgeOffFace(Edge* edge, Face const* face) {
  // The side must be known before the face is cleared, because it is looked up by that face.
  int const side = edge->getSide(face);
  edge->setFace(side, nullptr);
  edge->setNext(nullptr, side);
  edge->setPrev(nullptr, side);
  if (side == 0) edge->swapSides();
}

void dropLastEntry(Arr<EdgeLoop*>* newLoops, EdgeLoop const* loop) {
  if (newLoops->empty()) return A_WARN(8, "pEdgeLoops is non-null but empty. Please file a SPR.");
  if (newLoops->back() != loop) {
    return A_WARN(8, "rebuildEdgeLoops: expected last entry of pEdgeLoops to be pNewLoop. Please file a SPR.");
  }
  newLoops->remove(newLoops->size() - 1);
}

// Needs the edges as a list collected beforehand: clearing their links destroys the ring by which
// they could be walked.
void removeLoop(EdgeLoop* loop, Arr<Edge*> const& edges, Face* face) {
  A_WARN(5, "Some edges are removed in 'rebuildEdgeLoops' because of the degenerated edge loops.");
  for (int i = edges.size(); i-- > 0;) takeEdgeOffFace(edges[i], face);
  face->removeLoop(loop);
  EdgeLoop::deleteThis(loop);
}

}

Err rebuildEdgeLoops(Face* face, Arr<Edge*>& edges, bool keepDegenerateLoops, Arr<EdgeLoop*>* newLoops,
                     bool* hasOpenLoop, bool* removedEdges, Arr<Edge*>* removedEdgesOut) {
  if (newLoops) newLoops->clear();
  if (hasOpenLoop) *hasOpenLoop = false;
  if (removedEdges) *removedEdges = false;
  if (removedEdgesOut) removedEdgesOut->clear();
  if (!face) return ERR_BAD_ARGUMENTS;

  std::unordered_set<Edge const*> visited;
  int numRemoved = 0, numKept = 0;
  Arr<Edge*> edgesOfLoop;
  for (Edge* const start : edges) {
    // An edge reached through an earlier chain already has its loop. Heading it again would put a
    // second loop into the same ring.
    if (visited.contains(start)) continue;
    if (!isOnFace(start, face)) return reportCorruptTopology();
    Chain chain;
    if (Err err = findChain(start, face, &chain)) return err;
    EdgeLoop* const loop = addLoopForChain(chain, face);
    if (newLoops) newLoops->append(loop);
    if (hasOpenLoop && chain.m_isOpen) *hasOpenLoop = true;

    int numSegments = 0;
    edgesOfLoop.clear();
    for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      visited.insert(it.data());
      edgesOfLoop.append(it.data());
      // An edge with n points has n - 1 segments. Two edges of two points each make 2 and are too
      // few; if one of them has three points, the sum is 1 + 2 = 3 and the loop stays.
      numSegments += it.data()->numPnts() - 1;
    }
    if (chain.m_isOpen || numSegments >= MIN_SEGMENTS || keepDegenerateLoops) {
      ++numKept;
      continue;
    }
    ++numRemoved;
    if (removedEdges) *removedEdges = true;
    if (removedEdgesOut) removedEdgesOut->appendAll(edgesOfLoop);
    if (newLoops) dropLastEntry(newLoops, loop);
    removeLoop(loop, edgesOfLoop, face);
  }
  // An empty list of edges is a success, as nothing was removed.
  return numRemoved > 0 && numKept == 0 ? ERR_SINGULAR : ERR_SUCCESS;
}
