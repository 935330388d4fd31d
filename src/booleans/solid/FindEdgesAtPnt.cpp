/*
 * Collects the edges around a vertex by stepping from edge to edge through the loops of the
 * adjoining faces. The given point is first placed at the start, the inside or the end of its
 * edge, and an inside point is returned alone. Otherwise a walk begins at an edge that arrives at
 * the vertex and turns forwards until it is back there. If a boundary stops it, a second walk from
 * the same edge goes backwards and appends the rest, so the list then isn't in one rotational
 * order.
 */
#include "booleans/solid/FindEdgesAtPnt.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/PntOnEdge.h"
#include "topology/Orientation.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "findEdgesAtPnt";

namespace {

constexpr int MAX_STEPS = 10000;  // ends the walk on a corrupt ring

enum class PlaceOnEdge { Start, Inside, End };

// The start wins on an edge shorter than the tolerance.
Err findPlace(PntOnEdge const& pnt, double tol, PlaceOnEdge* place) {
  XYZ xyz, end;
  if (pnt.m_pEdge->evalxyz(pnt.m_edgeParam, xyz, nullptr, nullptr)) return ERR_FAILURE;
  for (PlaceOnEdge candidate : {PlaceOnEdge::Start, PlaceOnEdge::End}) {
    if (pnt.m_pEdge->evalxyz(candidate == PlaceOnEdge::Start ? 0 : 1, end, nullptr, nullptr)) return ERR_FAILURE;
    *place = candidate;
    if (vecDist(xyz, end) <= tol) return ERR_SUCCESS;
  }
  *place = PlaceOnEdge::Inside;
  return ERR_SUCCESS;
}

enum class WalkEnd { Closed, OpenBoundary, OutOfSteps, Failed };

// From an edge that ends at the vertex in the loop of the face, around the vertex: forwards first along this face, or
// backwards first along its neighbour.
class VertexWalk {
 public:
  VertexWalk(Edge* first, Face* face, Arr<PntOnEdge>* pnts) : m_first(first), m_firstFace(face), m_pnts(pnts) {}

  WalkEnd run(bool forwards) {
    Edge* edge = m_first;
    Face* face = m_firstFace;
    bool edgeLeaves = false;  // the vertex, in the loop of the face
    for (int step = 0; step < MAX_STEPS; ++step) {
      if (edge->getSide(face) < 0) return fail();
      // The forward run has already listed the first edge, so the backward run skips it.
      if (forwards || edge != m_first) append(edge, face, edgeLeaves);
      // Crossing an edge swaps arriving and leaving, and the step to its neighbour at the vertex
      // swaps them back, so the flag stays. Only the first forward step remains in its face, going
      // from the arriving edge to the leaving one, and flips it.
      if (edgeLeaves == forwards) {
        face = edge->getOtherFace(face);
        if (!face) return WalkEnd::OpenBoundary;
      } else {
        edgeLeaves = !edgeLeaves;
      }
      edge = forwards ? edge->next(face) : edge->prev(face);
      if (!edge) return fail();
      if (edge == m_first) return WalkEnd::Closed;
    }
    return WalkEnd::OutOfSteps;
  }

 private:
  static WalkEnd fail() { return A_FAIL(WalkEnd::Failed, 5, "Invalid edge."); }

  void append(Edge* edge, Face const* face, bool edgeLeaves) {
    // An edge that runs against the loop and arrives at the vertex has its own start there: false
    // == false gives parameter 0.
    bool const atStart = edgeRunsWithLoop(edge, edge->getSide(face)) == edgeLeaves;
    m_pnts->append(atStart ? PntOnEdge(edge, 0, edge->m_first) : PntOnEdge(edge, 1, edge->m_last));
  }

  Edge* const m_first;
  Face* const m_firstFace;
  Arr<PntOnEdge>* const m_pnts;
};

}

Err findEdgesAtPnt(PntOnEdge const& pnt, double tol, bool twoSided, Arr<PntOnEdge>* pnts) {
  // Cleared before pnt is read, so pnt must not be an element of this list.
  if (pnts) pnts->clear();
  Edge* const edge = pnt.m_pEdge;
  if (!edge || !pnts) return ERR_BAD_ARGUMENTS;
  PlaceOnEdge place;
  if (findPlace(pnt, tol, &place)) return ERR_FAILURE;
  if (place == PlaceOnEdge::Inside) {
    pnts->append(pnt);
    return ERR_SUCCESS;
  }
  if (twoSided && edge->isSingleSided(nullptr))
    return A_FAIL(ERR_FAILURE, 5, "Single-sided input edge for findEdgesAtPnt.");

  int const side = edge->getFace(0) ? 0 : 1;
  Face* const face = edge->getFace(side);
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input edge has no faces.");
  // If the edge leaves the vertex instead, its predecessor in the loop is the one that arrives.
  bool const endsAtVertex = edgeRunsWithLoop(edge, side) == (place == PlaceOnEdge::End);
  Edge* const first = endsAtVertex ? edge : edge->prev(face);
  if (!first) return A_FAIL(ERR_FAILURE, 5, "Invalid edge.");

  VertexWalk walk(first, face, pnts);
  for (bool forwards : {true, false}) {
    if (!forwards && twoSided) return A_FAIL(ERR_FAILURE, 5, "Single-sided input edge for findEdgesAtPnt.");
    WalkEnd const end = walk.run(forwards);
    if (end == WalkEnd::Failed) return ERR_FAILURE;
    if (end == WalkEnd::Closed || (end == WalkEnd::OpenBoundary && !forwards)) return ERR_SUCCESS;
  }
  return A_FAIL(ERR_FAILURE, 5, "Probable infinite loop in findEdgesAtPnt.");
}
