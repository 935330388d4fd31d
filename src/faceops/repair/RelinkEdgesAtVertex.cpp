/*
 * Links the edges that meet at a vertex, choosing partners by their order around it.
 * relinkEdgesAtVertexOnFace checks the number of edge ends, sorts them clockwise and hands the
 * order to EdgesAroundVertex. That class then links either strictly in turn or by looking for free
 * neighbours. Partners are always direct neighbours in the cyclic order; a linked edge is not
 * skipped to reach one further on.
 */
#include "faceops/repair/RelinkEdgesAtVertex.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/PntOnEdge.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "topology/edges/Edge.h"
#include "topology/edges/SortEdgesAtVertexOnFace.h"
#include "topology/faces/Face.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

constexpr int CLOCKWISE = 1;
constexpr int MAX_PASSES = 100;

// The edges that meet at a vertex of a face, in their order around it. Positions count that order, cyclically.
class EdgesAroundVertex {
 public:
  EdgesAroundVertex(Face* face, Arr<PntOnEdge*> const& pnts, Arr<int> const& order)
      : m_face(face), m_pnts(pnts), m_order(order) {}

  Err linkAlternating();
  Err linkFreeNeighbours(bool allowUnlinked);

 private:
  int size() const { return m_order.size(); }
  int before(int position) const { return position == 0 ? size() - 1 : position - 1; }
  int after(int position) const { return position == size() - 1 ? 0 : position + 1; }
  PntOnEdge const& at(int position) const { return *m_pnts[m_order[position]]; }
  // The edge leaves the vertex, as the face's loop runs. Otherwise it ends there.
  bool isOutgoing(int position) const { return coEdgeStartsAtPntOnEdge(at(position), m_face); }
  // Depends on m_isLinked, which linkFreeNeighbours sizes before it asks.
  bool isFree(int position) const { return !m_isLinked[position] && isOutgoing(position); }

  Edge* getEdge(int position) const {
    Edge* const edge = at(position).m_pEdge;
    if (!edge) A_WARN(5, "EdgeLinkInfo::getEdge: null edge.");
    return edge;
  }
  Err link(int incoming, int outgoing) {
    Edge* const from = getEdge(incoming);
    Edge* const to = getEdge(outgoing);
    if (!from || !to) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
    from->setNext(to, m_face);
    to->setPrev(from, m_face);
    return ERR_SUCCESS;
  }

  Face* m_face;
  // Both arrays belong to the caller and must stay unchanged while edges are linked, since a
  // position leads through m_order to an entry of m_pnts.
  Arr<PntOnEdge*> const& m_pnts;
  Arr<int> const& m_order;
  Arr<bool> m_isLinked;
};

Err EdgesAroundVertex::linkAlternating() {
  // If position 0 is outgoing, its partner is the last position. For out, in, out, in the links
  // are 3 to 0 and then 1 to 2.
  int incoming = isOutgoing(0) ? before(0) : 0;
  for (int numLinked = 0; numLinked < size(); numLinked += 2) {
    int const outgoing = after(incoming);
    if (isOutgoing(incoming) || !isOutgoing(outgoing)) {
      return A_FAIL(ERR_FAILURE, 5, "Request to link alternating edges at a vertex, but edges do not alternate.");
    }
    if (Err err = link(incoming, outgoing)) return err;
    incoming = after(outgoing);
  }
  return ERR_SUCCESS;
}

// An incoming edge with one free neighbour can't wait, since another might take that. Those with two are linked to the one
// after them, and only when a whole pass has found none of the former; any link to an only neighbour makes them wait again.
Err EdgesAroundVertex::linkFreeNeighbours(bool allowUnlinked) {
  m_isLinked.resize(size());
  int numLinked = 0;
  bool onlyNeighboursFirst = true;
  for (int pass = 1; numLinked < size(); ++pass) {
    if (pass > MAX_PASSES) {
      return A_FAIL(ERR_FAILURE, 5, "Possible infinite loop detected while linking edges at a vertex.");
    }
    bool madeProgress = false, linkedOnlyNeighbour = false, foundNeighbour = false;
    for (int i = 0; i < size() && numLinked < size(); ++i) {
      if (m_isLinked[i] || isOutgoing(i)) continue;
      bool const isFreeBefore = isFree(before(i)), isFreeAfter = isFree(after(i));
      if (!isFreeBefore && !isFreeAfter) {
        // Three incoming edges at 0 to 2 and three outgoing ones at 3 to 5 show this case: 0 takes
        // 5, and 1 then has no outgoing neighbour. With allowUnlinked, 2 still takes 3, while 1
        // and 4 stay without a partner.
        if (!allowUnlinked) return ERR_FAILURE;
        continue;
      }
      foundNeighbour = true;
      if (isFreeBefore != isFreeAfter) {
        linkedOnlyNeighbour = onlyNeighboursFirst = true;
      } else if (onlyNeighboursFirst) {
        continue;
      }
      int const outgoing = isFreeAfter ? after(i) : before(i);
      if (Err err = link(i, outgoing)) return err;
      m_isLinked[i] = m_isLinked[outgoing] = true;
      numLinked += 2;
      madeProgress = true;
    }
    // A pass without a link isn't the end yet, as edges with two free neighbours were only put
    // off. For in, out, in, out the first pass links nothing; in the second, 0 takes 1, which
    // leaves 3 as the only neighbour of 2. Two edges alone also need this second pass, because
    // both neighbours are then the same edge.
    if (onlyNeighboursFirst && !linkedOnlyNeighbour) {
      onlyNeighboursFirst = false;
      madeProgress = foundNeighbour;
    }
    if (!madeProgress) break;
  }
  return allowUnlinked || numLinked == size() ? ERR_SUCCESS : ERR_FAILURE;
}

}

Err relinkEdgesAtVertexOnFace(Face* face, Arr<PntOnEdge*> const& pntsOnEdges, bool alternating, bool allowUnlinked) {
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for relinkEdgesAtVertexOnFace.");
  int const numPnts = pntsOnEdges.size();
  if (numPnts == 0) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input PntOnEdge array is empty in relinkEdgesAtVertexOnFace.");
  }
  if (numPnts % 2 == 1 && (alternating || !allowUnlinked)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Odd number of edges for relinkEdgesAtVertexOnFace.");
  }
  // Reached only where an edge may stay unlinked, because one is an odd number.
  if (numPnts == 1) return ERR_SUCCESS;

  // Static for the thread, so its storage can be used again by later calls. EdgesAroundVertex
  // holds a reference to it.
  thread_local Arr<int> order;
  bool isAmbiguous = false;
  if (sortEdgesAtVertexOnFace(pntsOnEdges, face, CLOCKWISE, &order, &isAmbiguous) || order.size() != numPnts) {
    return ERR_FAILURE;
  }
  EdgesAroundVertex edges(face, pntsOnEdges, order);
  if (!alternating) return edges.linkFreeNeighbours(allowUnlinked);
  if (isAmbiguous) A_WARN(5, "Cyclical edge sort is ambiguous; linking of edges may fail or be incorrect.");
  return edges.linkAlternating();
}
