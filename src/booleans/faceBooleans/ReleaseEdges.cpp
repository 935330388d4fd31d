// Edges that leave loops, faces or the geometry.
#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanController.h"
#include "booleans/faceBooleans/FaceBooleanTraces.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceBooleanOps";

bool FaceBooleanController::releaseEdgeFromFace(Edge* edge, int side) {
  if (!edge) return A_FAIL(false, 5, "Unexpected NULL Edge.");
  Face* const face = edge->getFace(side);
  if (!face) return false;
  bool const hasPrev = edge->prev(face), hasNext = edge->next(face);
  if (hasPrev != hasNext) return A_FAIL(false, 5, "Unexpected loop corruption.");
  if (hasNext) edge->removeFromLoop(face, /*updateFaceEnvelope=*/false);
  edge->setFace(side, nullptr);
  return hasNext;
}

bool FaceBooleanController::releaseEdgeFromFaces(Edge* edge) {
  bool const wasLinked0 = edge->getFace(0) && releaseEdgeFromFace(edge, 0);
  bool const wasLinked1 = edge->getFace(1) && releaseEdgeFromFace(edge, 1);
  if (!wasLinked0 && !wasLinked1) return false;
  m_spEdgeMaybeUnused.erase(edge);
  return true;
}

void FaceBooleanController::unlinkEdgeFromFaceLoop(Edge* edge, Face* face) {
  if (!edge || edge->getSide(face) < 0) return A_WARN(5, "Invalid input.");
  bool const hasPrev = edge->prev(face), hasNext = edge->next(face);
  if (hasPrev != hasNext) return A_WARN(5, "unexpected partly removed edge");
  if (hasNext) edge->removeFromLoop(face, /*updateFaceEnvelope=*/false);
}

void FaceBooleanController::unlinkEdgeFromFaceLoops(Edge* edge) {
  for (int side : {0, 1}) {
    if (Face* const face = edge->getFace(side)) unlinkEdgeFromFaceLoop(edge, face);
  }
}

void FaceBooleanController::eliminateEdgeFromGeometryFacesAndTable(Edge* edge, GeomGenerator* generator) {
  traceFaceBoolean("eliminateEdgeFromGeometryFacesAndTable(Et%dp%p)\n", tagOf(edge), static_cast<void*>(edge));
  for (int side : {0, 1}) {
    // A face that has lost an edge isn't as it was, whatever it gets instead.
    if (Face* const face = edge->getFace(side)) m_faceEdges.erase(face);
    releaseEdgeFromFace(edge, side);
  }
  m_spEdgeMaybeUnused.erase(edge);
  m_geom1CopiedEdges.erase(edge);
  m_doubledEdges.erase(edge);
  m_tagsInUse.remove(edge);
  if (m_pEdgeOriginMap) m_pEdgeOriginMap->erase(edge);
  m_pGeom0->removeEdge(edge, generator);
}
