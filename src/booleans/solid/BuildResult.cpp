// The faces of the two operands are cut where they meet, and get the loops of the result.
//
// Bodies from other programs have faces that were meant to be flush, but lean against each other by a trace of rounding. Their
// planes meet somewhere, and what the tracing finds there contradicts the other stages, to which the faces are flush. So when a
// first try fails, a second one takes them for what they were meant to be. Results of the first never change by this, nor does
// a refusal: a second try that fails too leaves no trace.
#include "basalt/diagnostics/DbgReportHold.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/FindOutline.h"
#include "booleans/solid/FlushFaces.h"
#include "faceops/queries/FaceCoincidence.h"
#include "pictor/curves/Tolerances.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/IsSound.h"

static char const A_SOURCE[] = "BooleanController";

Err BooleanController::buildResult() {
  DbgReportHold firstReports;
  Err const err = tryToBuildResult();
  if (!err || err == ERR_TOPOLOGY || !hasFlushFaces() || undoResult()) return err;
  m_joinsFlushFaces = true;
  if (rehearseOnCopy(&BooleanController::tryToBuildResult) < 0) return err;
  firstReports.drop();
  return tryToBuildResult();
}

Err BooleanController::tryToBuildResult() {
  if (createIntEdges() || addAndSplitIntEdgesAtTangencyVertices() || classifyEdges() ||
      splitEdgesWhereResultTouchesItself())
    return ERR_FAILURE;
  return rebuildFaceLoops();
}

// Those in one plane are so for the first try too.
bool BooleanController::hasFlushFaces() const {
  double const tol = m_pTessEpsCntrl->getVertexEps();
  for (Face const* face0 : m_geom0Faces) {
    Outline const* const box0 = findOutline(m_faceOutlines, face0);
    if (!box0) continue;
    for (Face const* face1 : m_geom1Faces) {
      Outline const* const box1 = findOutline(m_faceOutlines, face1);
      bool lookTheSameWay;
      if (box1 && box0->intersects(*box1, tol) && areFacesNearlyFlush(face0, face1, tol, &lookTheSameWay) &&
          !facesAreCoincident(face0, face1, nullptr, nullptr, nullptr, m_pTessEpsCntrl))
        return true;
    }
  }
  return false;
}

// Edges of the operands that were split since the vertices were found stay so.
Err BooleanController::undoResult() {
  if (undoClusterClassification()) return ERR_FAILURE;
  removeIntEdges();
  m_vertices.resize(m_numVertices);
  m_vertexPlaces.clear();
  m_nonManifoldEdges.clear();
  m_edgeEndVertex.clear();
  m_edgeEndVertexBuilt = false;
  m_numNonManifoldEdges = 0;
  m_specialEdgePnts.clear();
  m_coincidentFacesMet = false;
  m_faceTopologyChanged = false;
  return ERR_SUCCESS;
}

// What was flush only nearly may leave a strip between, or loops that cross by a trace.
Err BooleanController::checkNewFaces() const {
  for (ConstActiveFaceIter it(m_pGeom0); !it.isDone(); it.increment()) {
    Face const* const face = it.data();
    if (!m_rebuiltFaces.count(face)) continue;
    double circumference = 0;
    for (ConstEdgeLoopIter edges(face); !edges.isDone(); edges.increment())
      circumference += edges.data()->approxLength();
    double const width = 2 * face->computeArea(/*allowNegative=*/true) / circumference;  // of a strip
    if (width <= m_pTessEpsCntrl->getVertexEps()) return A_FAIL(ERR_FAILURE, 5, "A face of the result has no width.");
    if (!isSoundFace(*face, *m_pTessEpsCntrl)) return A_FAIL(ERR_FAILURE, 5, "A face of the result is invalid.");
  }
  return ERR_SUCCESS;
}
