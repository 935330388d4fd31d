// An edge of its own for every segment that is kept.
#include "intersection/edgeEditing/SplitEdges.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanController.h"
#include "booleans/faceBooleans/FaceBooleanTraces.h"
#include "history/FaceHist.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceBooleanOps";
static char const DIVIDER[] = "---------------------------------------------\n";

static void giveEdge(FbEdgeSegment* segment, Edge* edge) {
  segment->m_pEdge = edge;
  traceFaceBoolean(", Es%d now has Et%dp%p", segment->m_id, edge->getTag(), static_cast<void*>(edge));
}

// An edge that stayed when it was cut before has copies already.
static bool isTaken(Geometry const& geom, EdgeHist const& hist) {
  GeomGenerator const* const generator = geom.getCurGeomGenerator();
  Edge const* const edge = generator ? generator->getEdgeForHist(hist) : nullptr;
  return edge && geom.ownsEdge(edge);
}

// The edge itself may serve the first of the segments. Otherwise it stays behind without faces, because these may go.
static Err giveCopies(FaceBooleanController& controller, Edge* edge, int operand, Arr<FbEdgeSegment*> const& segments) {
  FaceBooleanController::unlinkEdgeFromFaceLoops(edge);
  controller.m_spEdgeMaybeUnused.erase(edge);
  bool const reusesEdge = controller.m_pOptions && controller.m_pOptions->getUseOldEdgeWhenSplittingEdges();
  int numCopies = 0;
  for (FbEdgeSegment* segment : segments) {
    if (reusesEdge && segment == segments[0]) {
      giveEdge(segment, edge);
      continue;
    }
    EdgeHist hist;
    do {
      hist = EdgeHist(OverlappingMassFaceEdge, operand, edge->getTag(), ++numCopies);
    } while (isTaken(*controller.m_pGeom0, hist));
    Edge* const copy = edge->copy(controller.m_pGeom0, &hist, /*copyLinks=*/false, /*keepTag=*/false);
    if (!copy) return A_FAIL(ERR_FAILURE, 5, "Cannot copy edge.");
    giveEdge(segment, copy);
    if (EdgeOriginMap* const origins = controller.m_pEdgeOriginMap) {
      auto const origin = origins->find(edge);
      if (origin == origins->end() || !origin->second) return A_FAIL(ERR_FAILURE, 5, "Null pointer!");
      (*origins)[copy] = origin->second;
    }
  }
  if (!reusesEdge) {
    for (int side : {0, 1}) edge->setFace(side, nullptr);
  }
  return ERR_SUCCESS;
}

// Hands the edge of a graph edge over to those of its segments that are kept.
static Err handOverEdge(FaceBooleanController& controller, FbGraphEdge* graphEdge, Arr<FbEdgeSegment*> const& segments,
                        GeomGenerator* generator) {
  Edge* const edge = std::exchange(graphEdge->m_pEdge, nullptr);
  traceFaceBoolean("%sGe%d had Et%dp%p", DIVIDER, graphEdge->m_id, edge->getTag(), static_cast<void*>(edge));
  Err err = ERR_SUCCESS;
  if (segments.empty()) {
    traceFaceBoolean(", but it is not needed.");
    controller.eliminateEdgeFromGeometryFacesAndTable(edge, generator);
  } else if (segments.size() == 1) {
    giveEdge(segments[0], edge);
  } else {
    err = giveCopies(controller, edge, graphEdge->m_nGeom, segments);
  }
  traceFaceBoolean("\n");
  return err;
}

// Splitting needs faces on both sides of all edges in the end.
static bool hasOpenEdges(OwnerArr<FbGraphEdge> const& graphEdges) {
  for (int i = 0; i < graphEdges.size(); ++i) {
    Edge const* const edge = graphEdges[i]->m_pEdge;
    if (graphEdges[i]->m_nGeom == 0 && (!edge->getFace(0) || !edge->getFace(1))) return true;
  }
  return false;
}

Err FaceBooleanController::splitEdges() {
  traceFaceBoolean("\n>>FBC::splitEdges()\n");
  if (m_bKeepGeomWhole && hasOpenEdges(m_graphEdges)) {
    // From here on there would be no way back to the caller's body.
    m_facesToRemove = m_faces[1];
    cleanUpGeometry();
    return A_FAIL(ERR_FAILURE, 5, "At least one edge's face is not properly set.");
  }
  Arr<Arr<FbEdgeSegment*>> keptSegments(m_graphEdges.size());
  for (int i = 0; i < m_edgeSegments.size(); ++i) {
    FbEdgeSegment* const segment = m_edgeSegments[i];
    if (segment->isKept()) keptSegments[segment->m_pGraphEdge->m_id].append(segment);
  }
  GeomGenerator* const generator = m_pGeom0->getCurGeomGenerator();
  for (int i = 0; i < m_graphEdges.size(); ++i) {
    if (Err const err = handOverEdge(*this, m_graphEdges[i], keptSegments[i], generator)) return err;
  }
  traceFaceBoolean("%s", DIVIDER);

  for (int i = 0; i < m_edgeSegments.size(); ++i) {
    FbEdgeSegment* const segment = m_edgeSegments[i];
    if ((segment->m_pEdge != nullptr) != segment->isKept())
      return A_FAIL(ERR_FAILURE, 5,
                    "FBC::splitEdges() desynchronized--pEs shuould have an Edge if kept, and not otherwise.");
    if (!segment->m_pEdge) continue;
    if (Err const err = resizeEdge(segment, *m_pTessEpsCntrl)) {
      segment->m_nStatus = FbssDelete;
      eliminateEdgeFromGeometryFacesAndTable(std::exchange(segment->m_pEdge, nullptr), generator);
      return err;
    }
  }
  traceFaceBoolean(">>FBC::splitEdges()\n");
  return ERR_SUCCESS;
}

// Trimming

namespace {

// An end of a segment, as it lies on the segment's edge.
struct TrimPnt {
  explicit TrimPnt(FbGraphPoint const* source) : m_source(source) {}

  FbGraphPoint const* m_source;
  double m_param = UNSET_DOUBLE, m_dist = 0;
  EdgePnt m_pnt;
};

}

static void traceSplitPntsAway(FbEdgeSegment const& segment, TrimPnt const (&ends)[2]) {
  AString text = AString::format("Split point away from Es%d:", segment.m_id);
  for (int i : {0, 1}) {
    XYZ const& pnt = ends[i].m_source->m_pnt;
    text += AString::format("\n   Ge%d=[%g,%g,%g]param%d=%g,dist%d=%g", ends[i].m_source->m_id, pnt.x, pnt.y, pnt.z, i,
                            ends[i].m_param, i, ends[i].m_dist);
  }
  traceFaceBoolean("%s  ", text.c_str());
}

Err FaceBooleanController::resizeEdge(FbEdgeSegment* segment, TessEpsCntrl const& tols) {
  static thread_local Arr<EdgePnt> pnts;
  double const tol = tols.getVertexEps();
  Edge* const edge = segment->m_pEdge;
  if (!edge) return A_FAIL(ERR_FAILURE, 5, "FbEdgeSegment has no edge.");

  TrimPnt ends[] = {TrimPnt(segment->m_pStartPnt), TrimPnt(segment->m_pEndPnt)};
  for (TrimPnt& end : ends) {
    if (Err const err = edge->projectPnt(end.m_source->m_pnt, &end.m_param, &end.m_pnt, &end.m_dist)) return err;
  }
  if (ends[0].m_dist > tol || ends[1].m_dist > tol) {
    if (isTracingFaceBoolean()) traceSplitPntsAway(*segment, ends);
    return A_FAIL(ERR_FAILURE, 5, "Split point away from edge");
  }
  if (vecDistSqr(ends[0].m_source->m_pnt, ends[1].m_source->m_pnt) < tol * tol &&
      almostEqual(ends[0].m_param, ends[1].m_param))
    return A_FAIL(ERR_FAILURE, 5, "resizeEdge() can't make an edge that tiny.");
  if (ends[1].m_param < ends[0].m_param) std::swap(ends[0], ends[1]);
  if (!edge->getFace(0) && !edge->getFace(1)) return ERR_FAILURE;

  pnts.clear();
  if (edge->numPnts() == 2) {
    for (TrimPnt const& end : ends) pnts.append(end.m_pnt);
  } else if (tessellateEdgeParamRange(edge, ends[0].m_param, ends[0].m_pnt, ends[1].m_param, ends[1].m_pnt, &pnts)) {
    return ERR_FAILURE;
  }
  bool const isArc = edge->is3DArc();
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  edge->set3DArc(isArc);
  return ERR_SUCCESS;
}

// Faces without a part in what their edge does

bool FaceBooleanController::removeDisjointGeom1CoSurfaceFaces() {
  for (int i = 0; i < m_edgeSegments.size(); ++i) {
    FbEdgeSegment const& segment = *m_edgeSegments[i];
    int const side = segment.m_nFaceIndexToNull;
    if (side == -1) continue;
    if (!m_bKeepGeomWhole || m_nFaceBooleanType != FbtSplit) A_WARN(5, "unexpected m_nFaceIndexToNull.");
    Edge* const edge = segment.m_pEdge;
    traceFaceBoolean("%sEs%dt%d removed its Ft%d\n", operandMark(segment.getOperand()), segment.m_id, tagOf(edge),
                     edge ? tagOf(edge->getFace(side)) : -1);
    if (!edge) continue;
    if (side == 0) edge->swapSides();
    releaseEdgeFromFace(edge, 1);
  }
  return true;
}
