// The pieces of the operands' edges, and where each of them lies on the other operand.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanController.h"
#include "booleans/faceBooleans/FaceBooleanTraces.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceBooleanOps";

bool FaceBooleanController::createEdgeSegments() {
  for (int i = 0; i < m_graphEdges.size(); ++i) {
    FbGraphEdge* const graphEdge = m_graphEdges[i];
    Arr<FbGraphPoint*> const& pnts = graphEdge->sortPoints();
    if (pnts.size() < 2) A_WARN(5, "FbGraphEdge should have at least two points.");
    for (int j = 1; j < pnts.size(); ++j) m_edgeSegments.append(new FbEdgeSegment(pnts[j - 1], pnts[j], graphEdge));
  }
  return true;
}

void FaceBooleanController::getCoSurfaceFacesOfEdge(FbGraphEdge const* graphEdge, FbFaceSet* faces, int side) const {
  auto const& partners = m_coSurfaceFaces[graphEdge->m_nGeom];
  for (int s : {0, 1}) {
    if (side != -1 && side != s) continue;
    auto const found = partners.find(graphEdge->m_pEdge->getFace(s));
    if (found != partners.end()) faces->insert(found->second.begin(), found->second.end());
  }
}

int FaceBooleanController::countEdgeFacesCoSurfaceWithFace(FbEdgeSegment const* segment, Face* otherFace) const {
  auto const& partners = m_coSurfaceFaces[1 - segment->getOperand()];
  auto const found = partners.find(otherFace);
  if (found == partners.end()) return 0;
  Edge const* const edge = segment->m_pGraphEdge->m_pEdge;
  return int(found->second.count(edge->getFace(0)) + found->second.count(edge->getFace(1)));
}

Err FaceBooleanController::categorizeEdgeSegments() {
  // Other Booleans may drop both segments of a pair, and their loops would have a gap.
  if (m_bKeepGeomWhole) pairNarrowSegments();
  for (int i = 0; i < m_edgeSegments.size(); ++i) {
    FbEdgeSegment* const segment = m_edgeSegments[i];
    XYZ middle;
    if (Err const err = segment->getMidpoint(&middle)) return A_FAIL(err, 5, "FbEdgeSegment::getMidpoint() failed.");
    bool isOnOther = false;
    for (int side : {0, 1}) {
      // Side 0 may have found that side 1 takes no part.
      if (side == segment->m_nFaceIndexToNull) continue;
      if (Err const err = categorizeOnSide(segment, side, middle, &isOnOther)) return err;
    }
    if (segment->getOperand() == 0) {
      segment->m_nSegmentType = isOnOther ? FbesIn0on1 : FbesIn0off1;
    } else {
      segment->m_nSegmentType = isOnOther ? FbesIn1on0 : FbesIn1off0;
    }
  }
  return ERR_SUCCESS;
}

static void tracePlace(FbEdgeSegment const& segment, PntWithinState state, Face const* face) {
  XYZ const &start = segment.m_pStartPnt->m_pnt, &end = segment.m_pEndPnt->m_pnt;
  traceFaceBoolean("%sEs%d[Gp%d [%g,%g,%g]->Gp%d [%g,%g,%g]] is %s F%d\n", operandMark(segment.getOperand()),
                   segment.m_id, segment.m_pStartPnt->m_id, start.x, start.y, start.z, segment.m_pEndPnt->m_id, end.x,
                   end.y, end.z,
                   state == PNT_INSIDE        ? "in"
                   : state == PNT_ON_BOUNDARY ? "on edge of"
                                              : "outside",
                   face->getTag());
}

static bool runsAlongOther(FbEdgeSegment const& segment) {
  FbGraphEdge* const graphEdge = segment.m_pGraphEdge;
  auto const paramOf = [graphEdge](FbGraphPoint const* pnt) { return pnt->m_edgeParams.at(graphEdge); };
  double const start = paramOf(segment.m_pStartPnt), end = paramOf(segment.m_pEndPnt);
  for (FbGraphEdge::Overlap const& overlap : graphEdge->m_overlaps) {
    double const a = paramOf(overlap.m_pStartPnt), b = paramOf(overlap.m_pEndPnt);
    if (start >= std::min(a, b) && end <= std::max(a, b)) return true;
  }
  return false;
}

// Ends that are one point may lie two tolerances apart, and so may the edges between them. They count as one, unless either has
// an overlap already.
void FaceBooleanController::pairNarrowSegments() {
  double const tol = 2 * m_pTessEpsCntrl->getVertexEps();
  for (int i = 0; i < m_edgeSegments.size(); ++i) {
    FbEdgeSegment* const segment = m_edgeSegments[i];
    if (segment->getOperand() != 0 || runsAlongOther(*segment)) continue;
    for (FbEdgeSegment* other : segment->m_pStartPnt->m_segments) {
      XYZ middle, otherMiddle;
      if (!other->hasEnds(segment->m_pStartPnt, segment->m_pEndPnt) || runsAlongOther(*other) ||
          !graphEdgesShareCoSurfaceFaces(segment->m_pGraphEdge, other->m_pGraphEdge) || segment->getMidpoint(&middle) ||
          other->getMidpoint(&otherMiddle) || vecDist(middle, otherMiddle) > tol)
        continue;
      segment->m_pOverlapSeg = other;
      other->m_pOverlapSeg = segment;
    }
  }
}

// A segment may be paired with both of an edge and its double, and then leads to one of them only.
static bool isPairedWithEdgeOf(Face const* face, FbEdgeSegment const& segment) {
  FbEdgeSegmentSet const& neighbors = segment.m_pStartPnt->m_segments;
  return std::any_of(neighbors.begin(), neighbors.end(), [face, &segment](FbEdgeSegment const* other) {
    return other->m_pOverlapSeg == &segment && other->m_pGraphEdge->m_pEdge->getSide(face) >= 0;
  });
}

// Near a crossing a segment may be within the vertex tolerance of the boundary without running along it. It still lies on one
// side, and the loops only close if it counts as lying there.
Err FaceBooleanController::findPlace(FbEdgeSegment const& segment, XYZ const& middle, Face const* face,
                                     PntWithinState* state) const {
  if (isPairedWithEdgeOf(face, segment)) {
    *state = PNT_ON_BOUNDARY;
    return ERR_SUCCESS;
  }
  UV uv;
  if (Err const err = face->pntxyzWithinFace(middle, *m_pTessEpsCntrl, state, nullptr, nullptr, uv)) return err;
  if (*state != PNT_ON_BOUNDARY || runsAlongOther(segment)) return ERR_SUCCESS;
  return face->isPntWithinFace(uv, 1e-9, state);
}

// By the faces that share a surface with the edge's face on that side.
Err FaceBooleanController::categorizeOnSide(FbEdgeSegment* segment, int side, XYZ const& middle, bool* isOnOther) {
  FbFaceSet candidates;
  getCoSurfaceFacesOfEdge(segment->m_pGraphEdge, &candidates, side);
  for (Face* face : candidates) {
    PntWithinState state;
    if (Err const err = findPlace(*segment, middle, face, &state)) return A_FAIL(err, 5, "pntxyzWithinFace() failed.");
    if (isTracingFaceBoolean()) tracePlace(*segment, state, face);
    if (state == PNT_INSIDE) {
      recordInside(segment, side, face);
    } else if (state == PNT_ON_BOUNDARY) {
      m_faceBoundarySegments[face].insert(segment);
    } else {
      continue;
    }
    *isOnOther = true;
  }
  if (Face* const ownFace = segment->m_pGraphEdge->m_pEdge->getFace(side)) m_faceOwnSegments[ownFace].insert(segment);
  return ERR_SUCCESS;
}

void FaceBooleanController::recordInside(FbEdgeSegment* segment, int side, Face* otherFace) {
  m_faceInsideSegments[otherFace].insert(segment);
  Edge const* const edge = segment->m_pGraphEdge->m_pEdge;
  if (segment->getOperand() == 1 && edge->getFace(1 - side) &&
      countEdgeFacesCoSurfaceWithFace(segment, otherFace) < 2) {
    // The segment splits the other face. The edge's face that stands off the surface has no part in that.
    segment->m_nFaceIndexToNull = 1 - side;
    if (side == 1) m_faceOwnSegments[edge->getFace(0)].erase(segment);
  }
  if (segment->m_pOverlapFace && segment->m_pOverlapFace != otherFace)
    A_WARN(5, "Unexpectedly, edge segment overlaps more than one face in other geometry.");
  segment->m_pOverlapFace = otherFace;
}
