#include "booleans/faceBooleans/FbEdgeSegment.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanController.h"
#include "booleans/faceBooleans/FaceBooleanTraces.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceBooleanOps";

// Names

template <int N>
static char const* findName(char const* const (&names)[N], int value) {
  return value >= 0 && value < N ? names[value] : nullptr;
}

AString getFbEdgeSegmentTypeName(FbEdgeSegmentType type) {
  static char const* const names[] = {"FbesNotAssigned", "FbesIn0on1", "FbesIn0off1", "FbesIn1on0", "FbesIn1off0"};
  return findName(names, type);
}

char const* getFbEdgeSegmentStatusNameAsConstChar(FbEdgeSegmentStatus status) {
  static char const* const names[] = {"FbssUnexpected",    "FbssKeep",         "FbssDelete", "FbssKeepOverlap",
                                      "FbssDeleteOverlap", "FbssCheckOverlap", "FbssMerged"};
  return findName(names, status);
}

AString getFbEdgeSegmentStatusName(FbEdgeSegmentStatus status) { return getFbEdgeSegmentStatusNameAsConstChar(status); }

AString getFbEdgeSegmentOverlapName(FbEdgeSegmentOverlap overlap) {
  static char const* const names[] = {"FboNone", "FboIn0", "FboIn1"};
  return findName(names, overlap);
}

// Segments

FbEdgeSegment::FbEdgeSegment(FbGraphPoint* start, FbGraphPoint* end, FbGraphEdge* graphEdge)
    : m_pStartPnt(start),
      m_pEndPnt(end),
      m_pGraphEdge(graphEdge),
      m_id(getThreadLocalDataForFaceBooleanOps()->m_nextSegmentId++) {
  start->m_segments.insert(this);
  end->m_segments.insert(this);
}

bool FbEdgeSegment::isKept() const {
  if (m_nStatus <= FbssUnexpected) return A_FAIL(false, 5, "Unexpectedly, segment status is not assigned.");
  return m_nStatus == FbssKeep || m_nStatus == FbssKeepOverlap;
}

FbEdgeSegment* FbEdgeSegment::getOverlapSegment() const {
  if (m_pOverlapSeg) {
    traceFaceBoolean("%sEs%d overlaps %sEs%d\n", operandMark(getOperand()), m_id,
                     operandMark(m_pOverlapSeg->getOperand()), m_pOverlapSeg->m_id);
  }
  return m_pOverlapSeg;
}

static double getMiddleParam(FbEdgeSegment const& segment) {
  return (segment.m_pStartPnt->m_edgeParams.at(segment.m_pGraphEdge) +
          segment.m_pEndPnt->m_edgeParams.at(segment.m_pGraphEdge)) /
         2;
}

Err FbEdgeSegment::getMidpoint(XYZ* pnt) const {
  Edge const* const edge = m_pGraphEdge->m_pEdge;
  if (!edge) return A_FAIL(ERR_FAILURE, 5, "getMidpoint() found no Edge on FbGraphEdge.");
  return edge->evalxyz(getMiddleParam(*this), *pnt, nullptr, nullptr);
}

Err FbEdgeSegment::getMidpoint(int side, XYZ* pnt, XYZ* dir) const {
  Edge const* const edge = m_pGraphEdge->m_pEdge;
  if (!edge) return A_FAIL(ERR_FAILURE, 5, "getMidpoint() found no Edge on FbGraphEdge.");
  Face const* const face = edge->getFace(side);
  if (!face) return A_FAIL(ERR_FAILURE, 5, "getMidpoint() found no pFace.");

  double const t = toLoopParam(edge, getSideOfFace(edge, face), getMiddleParam(*this));
  XYZ tangent, normal;
  if (Err const err = edge->evalxyz(t, face, *pnt, tangent, nullptr))
    return A_FAIL(err, 5, "evalxyz() failed in getMidpoint().");
  if (Err const err = vecUnit(tangent)) return A_FAIL(err, 5, "vecUnit() failed in getMidpoint().");
  UV uv;
  if (Err const err = face->projectPntToSurf(*pnt, uv))
    return A_FAIL(err, 5, "projectPntToSurf() failed in getMidpoint().");
  face->evaluate(uv, nullptr, nullptr, nullptr, normal);
  vecCross(tangent, normal, *dir);
  return ERR_SUCCESS;
}

FbEdgeFaceOverlap categorizeFaceOverlap(FbEdgeSegment const* a, int sideA, FbEdgeSegment const* b, int sideB) {
  XYZ pnt, dirA, dirB;
  if (a->getMidpoint(sideA, &pnt, &dirA) || b->getMidpoint(sideB, &pnt, &dirB))
    return A_FAIL(EfoNoOverlap, 5, "getMidpoint()failure in categorizeFaceOverlap().");
  if (vecUnit(dirA) || vecUnit(dirB)) return A_FAIL(EfoNoOverlap, 5, "vector unit failed in categorizeFaceOverlap().");
  double const cosine = vecDot(dirA, dirB);
  if (cosine > DOUBLE_EPS) return EfoSameSide;
  if (cosine < -DOUBLE_EPS) return EfoOppositeSides;
  return A_FAIL(EfoNoOverlap, 5, "Failed to category overlap edge in categorizeFaceOverlap().");
}
