// Which edges belong to the result: by clusters where that is possible, else by the cross-section of each edge.
#include <algorithm>

#include "basalt/diagnostics/DbgReportHold.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/BooleanSwitches.h"
#include "geomops/shells/GeomComponents.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BooleanController";

Err BooleanController::classifyEdges() {
  if (m_handleNonManifoldConditions && !DebugModes::DisableNonManifoldBooleans.isSet()) {
    bool suppress = false;
    if (shouldSuppressNonManifoldHandling(&suppress)) {
      A_WARN(5,
             "shouldSuppressNonManifoldHandling failed in BooleanController::classifyEdges; proceeding with handling "
             "enabled.");
      suppress = false;
    }
    if (!suppress) {
      bool isAmbiguous = false;
      Err const err = classifyEdgesByClusters(&isAmbiguous);
      if (!err && !isAmbiguous) return ERR_SUCCESS;
      // Cross-sections may be wrong then, and only the results of further tries are checked.
      if (err && !m_corners.areTaken) return ERR_FAILURE;
      if (undoClusterClassification()) return ERR_FAILURE;
    }
  }
  if (classifyIntersectionEdges()) return ERR_FAILURE;
  return classifyEdgesAtVertices();
}

Err BooleanController::shouldSuppressNonManifoldHandling(bool* suppress) {
  if (!suppress)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::shouldSuppressNonManifoldHandling.");
  *suppress = false;
  if (!m_geomOpen[0] || m_geom0Faces.size() <= 1) return ERR_SUCCESS;
  crs::Set<Face const*, CompareGNodesByTags> connected;
  if (findConnectedFaces(m_geom0Faces[0], connected)) return ERR_FAILURE;
  *suppress = static_cast<int>(connected.size()) < m_geom0Faces.size();
  return ERR_SUCCESS;
}

Err BooleanController::classifyEdgesByClusters(bool* isAmbiguous) {
  if (isAmbiguous) *isAmbiguous = false;
  if (initializeEdgeEnds(&m_intersectionEdgeEnds)) return ERR_FAILURE;
  for (VertexInfo& vertex : m_vertices) {
    if (gatherEdgeClustersAtVertex(&vertex, &m_edgeClusters, /*skipClustered=*/true)) return ERR_FAILURE;
    for (EdgeCluster& cluster : m_edgeClusters) {
      bool isClusterAmbiguous;
      if (classifyEdgesInCluster(&vertex, &cluster, &isClusterAmbiguous)) return ERR_FAILURE;
      if (isAmbiguous && isClusterAmbiguous) *isAmbiguous = true;
    }
  }
  return classifyEdgesByContainment() ? ERR_FAILURE : ERR_SUCCESS;
}

Err BooleanController::undoClusterClassification() {
  // They would come into the loops as kept edges.
  removeAddedEdges(/*numLeft=*/0);
  if (clearEdgeClasses()) return ERR_FAILURE;
  for (VertexInfo const& vertex : m_vertices)
    for (PntOnEdge const& pnt : vertex.m_pntsOnIntEdges) {
      if (!pnt.m_pEdge) return A_FAIL(ERR_FAILURE, 8, "Null edge.");
      if (!pnt.m_pEdge->isFlipped()) continue;
      pnt.m_pEdge->notifyWatcherBeforeChange();
      pnt.m_pEdge->m_edgeFlags &= ~EF_FLIPPED;
    }
  m_geom0Changed = false;
  return ERR_SUCCESS;
}

Err BooleanController::clearEdgeClasses() {
  Arr<Edge*> edges;
  for (int operand : {0, 1}) {
    collectGeomEdges(operand, edges);
    for (Edge* edge : edges) {
      if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
      setEdgeClass(edge, EdgeClassUnset);
    }
  }
  return ERR_SUCCESS;
}

Err BooleanController::checkOperandsAreLeft() {
  // Without vertices nothing but containment has decided, and for an open second operand that is no proof.
  if (m_vertices.empty() || m_geomOpen[1]) return ERR_SUCCESS;
  for (int operand : {0, 1}) {
    bool const belongsToResult = m_opType == BtUnion || (m_opType == BtDifference && operand == 0);
    if (belongsToResult && isWhollyDiscarded(operand) && boundsResult(operand))
      return A_FAIL(ERR_FAILURE, 5, "Nothing is left of an operand that reaches beyond the other one.");
  }
  return ERR_SUCCESS;
}

bool BooleanController::isWhollyDiscarded(int operand) const {
  if (operand == 0 && !m_farLoops.empty()) return false;
  Arr<Edge*> edges;
  collectGeomEdges(operand, edges);
  return std::all_of(edges.begin(), edges.end(), [this](Edge* edge) { return isEdgeDiscarded(edge); });
}

// Whether an edge of the operand belongs to the result for certain. One that reaches beyond the other operand by a trace alone may
// have been taken for flush.
bool BooleanController::boundsResult(int operand) {
  DbgReportHold reports;
  Arr<Edge*> edges;
  collectGeomEdges(operand, edges);
  bool const bounds = std::any_of(edges.begin(), edges.end(), [&](Edge* edge) {
    XYZ middle;
    bool isDiscarded;
    return !edge->evalxyz(0.5, middle, nullptr, nullptr) && !isPntNearGeom(middle, 1 - operand, getMaxTrace()) &&
           !discardContainmentCheck(edge, operand, &isDiscarded) && !isDiscarded;
  });
  reports.drop();
  return bounds;
}
