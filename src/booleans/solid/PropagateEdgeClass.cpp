// Classes spread along the edges that hang together, up to the vertices of the intersection graph.
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BooleanController";

static EdgeEnd getEndAtVertex(PntOnEdge const& pnt) { return {pnt.m_pEdge, pnt.m_edgeParam >= 0.5 ? 1 : 0}; }

Err BooleanController::initializeEdgeEnds(EdgeEndSet* edgeEnds) {
  if (!edgeEnds) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::initializeEdgeEnds");
  edgeEnds->clear();
  for (VertexInfo const& vertex : m_vertices)
    for (Arr<PntOnEdge> const& pnts : vertex.m_pntsOnEdges)
      for (PntOnEdge const& pnt : pnts) edgeEnds->insert(getEndAtVertex(pnt));
  return ERR_SUCCESS;
}

Err BooleanController::buildEdgeEndVertexMap() {
  if (m_edgeEndVertexBuilt) return ERR_SUCCESS;
  for (int i = 0; i < m_vertices.size(); ++i)
    for (Arr<PntOnEdge> const& pnts : m_vertices[i].m_pntsOnEdges)
      for (PntOnEdge const& pnt : pnts) m_edgeEndVertex[getEndAtVertex(pnt)] = i;
  m_edgeEndVertexBuilt = true;
  return ERR_SUCCESS;
}

Err BooleanController::propagateEdgeClass(Edge* edge, bool discard, EdgeEndSet const* edgeEnds) {
  Arr<Edge*> reached;
  reached.append(edge);
  for (int i = 0; i < reached.size(); ++i) {
    Edge* const from = reached[i];
    for (int end : {0, 1}) {
      if (edgeEnds->count({from, end})) continue;
      for (int side : {0, 1}) {
        Face* const face = from->getFace(side);
        if (!face) continue;
        // An edge with one face on both sides stands in the ring of side 0.
        bool const runsWithLoop = edgeRunsWithLoop(from, getSideOfFace(from, face));
        Edge* const neighbor = runsWithLoop == (end == 1) ? from->next(face) : from->prev(face);
        if (!neighbor) return A_FAIL(ERR_FAILURE, 5, "Unlinked edge encountered while propagating discard mark.");
        if (getEdgeClass(neighbor) != EdgeClassUnset) continue;
        setEdgeClass(neighbor, discard ? EdgeClassDiscarded : EdgeClassKept);
        reached.append(neighbor);
      }
    }
  }
  return ERR_SUCCESS;
}
