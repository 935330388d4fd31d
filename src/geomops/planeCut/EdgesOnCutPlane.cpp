#include "geomops/planeCut/EdgesOnCutPlane.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/planeCut/CutEdgeWithPlane.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "GeomXSec";

// The neighbours in the loop

static bool runsWithLoopOf(Edge const* edge, Face const* face) { return edgeRunsWithLoop(edge, edge->getSide(face)); }

bool prevEdgeEndOnCutPlane(EdgeRec const* rec, Edge const* prevEdge, Face const* face) {
  if (!prevEdge || !face) return A_FAIL(false, 8, "pOldEdge and pFace should not be null.");
  return runsWithLoopOf(prevEdge, face) ? rec->m_endOnCutPlane : rec->m_startOnCutPlane;
}

bool nextEdgeStartOnCutPlane(EdgeRec const* rec, Edge const* nextEdge, Face const* face) {
  if (!nextEdge || !face) return A_FAIL(false, 8, "pOldEdge and pFace should not be null.");
  return runsWithLoopOf(nextEdge, face) ? rec->m_startOnCutPlane : rec->m_endOnCutPlane;
}

static void removeCutPoint(EdgeRec const& rec, bool isLast, Arr<CutPoint>& cutPoints) {
  if (!rec.hasCutPoints()) return;
  int const i = cutPoints.find(isLast ? rec.m_cutPoints.back() : rec.m_cutPoints.front());
  if (i >= 0) cutPoints.remove(i);
}

void removePrevEdgeCutPoint(EdgeRec const* rec, Edge const* prevEdge, Face const* face, Arr<CutPoint>* cutPoints) {
  removeCutPoint(*rec, /*isLast=*/runsWithLoopOf(prevEdge, face), *cutPoints);
}

void removeNextEdgeCutPoint(EdgeRec const* rec, Edge const* nextEdge, Face const* face, Arr<CutPoint>* cutPoints) {
  removeCutPoint(*rec, /*isLast=*/!runsWithLoopOf(nextEdge, face), *cutPoints);
}

// Edges in the plane

// Whether a face that is tangent to the plane along the edge bends away below it.
static bool bendsDown(Edge const* edge, int side, XYZ const& intoFace, XYZ const& planeNormal) {
  Face const* const face = edge->getFace(side);
  EdgePnt middle;
  UV dir;
  if (!face || edge->evalUV(0.5, &middle) || face->getSurface()->projectVec(middle[side], intoFace, dir)) return false;
  double bends[2][2][3];
  face->evaluate(middle[side], /*pnt=*/nullptr, /*d1=*/nullptr, bends);
  XYZ const bend =
      XYZ(bends[0][0]) * (dir.u * dir.u) + XYZ(bends[0][1]) * (2 * dir.u * dir.v) + XYZ(bends[1][1]) * (dir.v * dir.v);
  return vecDot(bend, planeNormal) < -DOUBLE_EPS;
}

Err classifyEdgeInPlane(Edge const* edge, Face const* face, XYZ const& planeNormal, EdgeInPlane* kind) {
  // From the edge's middle.
  XYZ intoFaces[2];
  if (edge->computeEdgeNormalsInFaces(0.5, /*usePnt=*/false, /*pnt=*/nullptr, &intoFaces[0], &intoFaces[1],
                                      /*refined=*/nullptr)) {
    return ERR_FAILURE;
  }
  int const side = edge->getSide(face);
  auto const goesDown = [&](int i) {
    double const slope = vecDot(intoFaces[i], planeNormal);
    return std::abs(slope) < TENTH_DEGREE ? bendsDown(edge, i, intoFaces[i], planeNormal) : slope < 0;
  };
  *kind = !goesDown(side)                                 ? EdgeInPlane::NotOfFace
          : edge->getFace(1 - side) && goesDown(1 - side) ? EdgeInPlane::Kept
                                                          : EdgeInPlane::Section;
  return ERR_SUCCESS;
}

namespace {

class InPlaneEdgeHandler {
 public:
  InPlaneEdgeHandler(Face const* face, PlaneCutContext& ctx, Arr<Edge*>& newEdges, Arr<CutPoint>& cutPoints,
                     Face*& newFace)
      : m_face(face), m_ctx(ctx), m_newEdges(newEdges), m_cutPoints(cutPoints), m_newFace(newFace) {}

  Err handle() {
    bool hasSection = false;
    for (ConstEdgeLoopIter it(m_face); !it.isDone(); it.increment())
      if (handleEdge(it.data(), &hasSection)) return ERR_FAILURE;
    // The face beside such an edge is kept, even when no edge is.
    if (hasSection) needNewFace();
    return ERR_SUCCESS;
  }

 private:
  void needNewFace() {
    if (!m_newFace) m_newFace = getOrMakeNewFace(&m_ctx, m_face);
  }

  EdgeRec* findRec(Edge const* edge) const {
    bool added = false;
    EdgeRec* const rec = findOrAddEdgeRec(&m_ctx, edge, &added);
    return added ? A_FAIL(nullptr, 8, "EdgeRec should not be NULL.") : rec;
  }

  Err handleEdge(Edge const* edge, bool* hasSection) {
    EdgeRec* const rec = findRec(edge);
    if (!rec) return ERR_FAILURE;
    EdgeInPlane kind = EdgeInPlane::NotOfFace;
    if (rec->m_inCutPlane && classifyEdgeInPlane(edge, m_face, m_ctx.m_normal, &kind)) return ERR_FAILURE;
    if (kind == EdgeInPlane::Section) *hasSection = true;
    if (kind == EdgeInPlane::NotOfFace) return ERR_SUCCESS;
    if (kind == EdgeInPlane::Kept) keepEdge(*edge, *rec);

    Edge const *const prev = edge->prev(m_face), *const next = edge->next(m_face);
    if (!prev || !next) return A_FAIL(ERR_FAILURE, 8, "pPreEdge and pNextEdge should not be NULL.");
    EdgeRec const *const prevRec = findRec(prev), *const nextRec = prevRec ? findRec(next) : nullptr;
    if (!nextRec) return ERR_FAILURE;
    bool const isKept = kind == EdgeInPlane::Kept;
    auto* const oldEdge = const_cast<Edge*>(edge);  // cut points only read it
    if (prevRec->m_inCutPlane || !prevEdgeEndOnCutPlane(prevRec, prev, m_face)) {
      addCutPoints(*rec, oldEdge, /*end=*/0, isKept, prevRec->m_inCutPlane);
    } else if (isKept) {
      removePrevEdgeCutPoint(prevRec, prev, m_face, &m_cutPoints);
    }
    if (nextRec->m_inCutPlane || !nextEdgeStartOnCutPlane(nextRec, next, m_face)) {
      addCutPoints(*rec, oldEdge, /*end=*/1, isKept, nextRec->m_inCutPlane);
    } else if (isKept) {
      removeNextEdgeCutPoint(nextRec, next, m_face, &m_cutPoints);
    }
    return ERR_SUCCESS;
  }

  void keepEdge(Edge const& edge, EdgeRec& rec) {
    if (!rec.m_pNewEdge) {
      EdgePnt start, end;
      (void)edge.evalUV(0, &start);
      (void)edge.evalUV(1, &end);
      Face* const face0 = getOrMakeNewFace(&m_ctx, edge.getFace(0));
      Face* const face1 = getOrMakeNewFace(&m_ctx, edge.getFace(1));
      rec.setNewEdge(makeEdgePiece(&edge, m_ctx.m_newGeom, face0, face1, 0, &start, 1, &end,
                                   m_ctx.takeEdgeNumber(edge.getTag()), m_ctx.m_extraKey));
    }
    m_newEdges.append(rec.m_pNewEdge);
    needNewFace();
  }

  // At an end of the edge to which no kept piece leads. Where the section runs along the edge, the neighbour in the plane, or
  // else the section beyond the vertex, goes on there.
  void addCutPoints(EdgeRec const& rec, Edge* edge, int end, bool isKept, bool isNeighbourInPlane) {
    int const ownSegEnd = 1 - end;
    if (!isKept) rec.addCutPointForEdgeInCutPlane(m_face, edge, end, ownSegEnd, &m_cutPoints);
    if (!isNeighbourInPlane) rec.addCutPointForEdgeInCutPlane(m_face, edge, end, 1 - ownSegEnd, &m_cutPoints);
  }

  Face const* m_face;
  PlaneCutContext& m_ctx;
  Arr<Edge*>& m_newEdges;
  Arr<CutPoint>& m_cutPoints;
  Face*& m_newFace;
};

}

Err handleEdgesOnCutPlane(Plane const* plane, Face const* oldFace, PlaneCutContext* ctx, Arr<Edge*>* newEdges,
                          Arr<CutPoint>* cutPoints, Face** newFace) {
  if (!plane || !ctx || !newFace) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Bad arguments for handleEdgesOnCutPlane");
  return InPlaneEdgeHandler(oldFace, *ctx, *newEdges, *cutPoints, *newFace).handle();
}
