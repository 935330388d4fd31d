// A corner of one operand may lie within the tolerance of a face of the other. Its steep edges meet the face there, but an
// edge that is nearly level with the face crosses it some way on. Most such graphs are sound, and so their results stay. But
// to some later stages the corner and the crossing are one place, to others two, and they may fail or lose an operand. Then
// the corner takes the place of the crossing.
#include "basalt/diagnostics/DbgReportHold.h"
#include "booleans/solid/BooleanController.h"

void BooleanController::settleCorners() {
  if (!m_corners.areFound) return;
  int const numLeft = rehearseOnCopy(&BooleanController::buildFromVertices);
  if (numLeft == 2) return;

  Arr<VertexInfo> vertices;
  vertices.swap(m_vertices);
  m_vertexPlaces.clear();
  m_corners.areTaken = true;
  DbgReportHold reports;
  if (!findVertices(/*transverseTest=*/false, /*foundTransverse=*/nullptr) &&
      rehearseOnCopy(&BooleanController::buildFromVertices) > numLeft)
    return;

  reports.drop();
  m_corners.areTaken = false;
  vertices.swap(m_vertices);
  m_vertexPlaces.clear();
  m_numVertices = m_vertices.size();
}

Err BooleanController::buildFromVertices() { return splitEdgesAtVertex() ? ERR_FAILURE : buildResult(); }
