#include "geomops/planeCut/EdgeRec.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "GeomXSec";

void EdgeRec::addCutPoint(Edge* piece, int end) {
  if (m_pNewEdge) return A_WARN(8, "EdgeRec::addCutPoint: m_pNewEdge should be null.");
  m_cutPoints.append(CutPoint(piece, end));
}

void EdgeRec::addCutPointForEdgeInCutPlane(Face const* oldFace, Edge* edgeInCutPlane, int end, int segEnd,
                                           Arr<CutPoint>* faceCutPoints) const {
  if (!edgeInCutPlane || !oldFace) return A_WARN(8, "The Edge in the cut plane should not be null.");
  faceCutPoints->append(CutPoint(edgeInCutPlane, end, oldFace, segEnd));
}

void EdgeRec::setNewEdge(Edge* edge) {
  A_REQUIRE(!m_pNewEdge && m_cutPoints.empty());
  m_pNewEdge = edge;
}

void EdgeRec::collectNewEdges(Arr<Edge*>* edges) const {
  if (m_pNewEdge && !m_inCutPlane) {
    edges->append(m_pNewEdge);
    return;
  }
  Edge* last = nullptr;
  for (CutPoint const& point : m_cutPoints) {
    Edge* const piece = point.getEdge();
    if (piece != last) edges->append(piece);
    last = piece;
  }
}
