/*
 * Puts the ends of edges that meet at a vertex in order around it and answers which one stands
 * next to a given edge. The constructor copies the ends of old and new edges into one array and
 * has them sorted as indices into it; the queries go through these indices and leave the array in
 * place.
 */
#include "intersection/faceSplitting/SortedEdgesAtVertex.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeEditing/VertexInfo2d.h"
#include "topology/edges/SortEdgesAtVertexOnFace.h"

static char const A_SOURCE[] = "FaceInt";

SortedEdgesAtVertex::SortedEdgesAtVertex(VertexInfo2d const& vertex, Face* face) {
  if (!face) {
    A_WARN(8, "SortedEdgesAtVertex::SortedEdgesAtVertex: Not passed face pointer");
    return;
  }
  m_pntsOnEdge = vertex.m_pntsOnEdges;
  m_pntsOnEdge.appendAll(vertex.m_pntsOnNewEdges);
  Arr<PntOnEdge*> pnts;
  for (PntOnEdge& pnt : m_pntsOnEdge) pnts.append(&pnt);
  // Both arrays are emptied on failure, so that the queries find no edge and fail instead of
  // giving an unsorted neighbour.
  if (sortEdgesAtVertexOnFace(pnts, face, /*mode=*/0, &m_sortedIndices, /*ambiguous=*/nullptr)) {
    m_pntsOnEdge.clear();
    m_sortedIndices.clear();
  }
}

Err SortedEdgesAtVertex::getSortedPntOnEdge(int i, PntOnEdge const** out) const {
  if (out) *out = nullptr;
  if (out && m_sortedIndices.empty()) {
    return A_FAIL(
        ERR_FAILURE, 5,
        "Invalid SortedEdgesAtVertex: m_sortedIndices is empty; sortEdgesAtVertexOnFace probably failed in the "
        "SortedEdgesAtVertex constructor.");
  }
  if (!out || i < 0 || i >= numSorted()) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SortedEdgesAtVertex::getSortedPntOnEdge.");
  }
  *out = &m_pntsOnEdge[m_sortedIndices[i]];
  return ERR_SUCCESS;
}

Err SortedEdgesAtVertex::getNextPntOnEdge(Edge const* edge, int dir, PntOnEdge* out) const {
  if (!edge) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to SortedEdgesAtVertex::getNextPntOnEdge.");
  int const n = numSorted();
  int at = 0;
  while (at < n && m_pntsOnEdge[m_sortedIndices[at]].m_pEdge != edge) ++at;
  if (at == n) return ERR_FAILURE;
  // Neighbours are given only if the order covers all the ends. Adding n - 1 steps back without a
  // negative index: with n = 4 and at = 0, dir 1 gives 3 and dir 0 gives 1. A single end is its
  // own neighbour.
  if (n != numPnts() || (dir != 0 && dir != 1)) return A_FAIL(ERR_FAILURE, 5, "Invalid index.");
  *out = m_pntsOnEdge[m_sortedIndices[(at + (dir == 0 ? 1 : n - 1)) % n]];
  return ERR_SUCCESS;
}

Err getNextEdgeAndParamAtVertex(Edge const* edge, SortedEdgesAtVertex const* sorted, int dir, Edge** next,
                                double* nextParam) {
  *next = nullptr;
  *nextParam = 0;
  if (!edge || !sorted) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to getNextEdgeAndParamAtVertex.");
  PntOnEdge neighbour;
  if (sorted->getNextPntOnEdge(edge, dir, &neighbour)) return ERR_FAILURE;
  *next = neighbour.m_pEdge;
  *nextParam = neighbour.m_edgeParam;
  return ERR_SUCCESS;
}
