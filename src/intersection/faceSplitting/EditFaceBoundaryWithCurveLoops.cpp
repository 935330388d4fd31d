#include "intersection/faceSplitting/EditFaceBoundaryWithCurveLoops.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/CurveLoopComparison.h"
#include "faceops/queries/FaceComponents.h"
#include "intersection/faceSplitting/PreEdgeChain.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

struct SortedCurveLoops {
  Arr<CurveLoop*> m_open;
  bool m_hasClosed = false;
  CurveLoop const* m_oriented = nullptr;  // has the last curve with the tag
};

}

static Err sortCurveLoops(OwnerArr<CurveLoop> const& loops, int orientedCurveTag, SortedCurveLoops* sorted) {
  for (int i = 0; i < loops.size(); ++i) {
    CurveLoop* const loop = loops[i];
    if (!loop) return A_FAIL(ERR_FAILURE, 5, "Bad CurveLoop iterator.");
    for (CurveLoopCIter it(*loop); !it.isDone(); it.increment()) {
      if (!it.data()) return A_FAIL(ERR_FAILURE, 5, "Bad CurveLoop iterator.");
      if (it.data()->getTag() == orientedCurveTag) sorted->m_oriented = loop;
    }
    if (loop->isOpen()) {
      sorted->m_open.append(loop);
    } else {
      sorted->m_hasClosed = true;
    }
    for (int j = i + 1; j < loops.size(); ++j) {
      if (loops[j] && curveLoopsIntersect(loop, loops[j])) return ERR_BAD_ARGUMENTS;
    }
  }
  return ERR_SUCCESS;
}

Err editFaceBoundaryWithCurveLoops(Face* pFace, OwnerArr<CurveLoop> const& curveLoops, int orientedCurveTag,
                                   bool alongOrientedCurve, Geometry* pGeom, Face** ppFace, bool editInPlace,
                                   bool copyIntoGeometry, bool copyTagOnEdgeSplit,
                                   crs::Set<std::pair<Edge*, int>>* pNewEdgeTags, crs::Set<Edge*>* pRemovedEdges,
                                   ElementId gStyleId, bool useGStyleForAll, crs::Set<Edge*>* pNewBoundaryEdges,
                                   bool strictChecks) {
  if (!pFace || !pGeom || !ppFace) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to editFaceBoundaryWithCurveLoops.");
  }
  if (orientedCurveTag == -1) return ERR_BAD_ARGUMENTS;
  if (curveLoops.empty()) return ERR_SUCCESS;
  if (pNewEdgeTags) pNewEdgeTags->clear();
  if (pRemovedEdges) pRemovedEdges->clear();

  SortedCurveLoops loops;
  if (Err const err = sortCurveLoops(curveLoops, orientedCurveTag, &loops)) return err;
  if (!loops.m_oriented) return A_FAIL(ERR_FAILURE, 5, "pOrientedCrvLoop or pOrientedCrv is null");
  if (loops.m_hasClosed) return ERR_NOT_APPLICABLE;

  // The edges belong to a geometry while the edit divides and removes them.
  Geometry workshop(pGeom->getTessEpsCntrl());
  if (!editInPlace) {
    if (!copyIntoGeometry) pGeom = &workshop;
    pFace = pFace->standAloneCopy(pGeom, /*hist=*/nullptr, /*oldToNew=*/nullptr, /*edgesWithoutHistory=*/false,
                                  /*markEdgesByNeighbor=*/false, /*hideEdges=*/false, /*clearHatch=*/false,
                                  /*edgeKeyValue=*/-1, /*edgeKeyLastValue=*/-1, /*faceKeyLastValue=*/-1);
    if (!pFace) return A_FAIL(ERR_FAILURE, 5, "pFace is null.");
  }
  *ppFace = pFace;
  FaceComponents components(pFace);
  Err const err = editFaceBoundaryWithOpenCurveLoops(pFace, pGeom, &loops.m_open, loops.m_oriented, alongOrientedCurve,
                                                     &components, pNewEdgeTags, pRemovedEdges, copyTagOnEdgeSplit,
                                                     gStyleId, useGStyleForAll, pNewBoundaryEdges, strictChecks);
  if (pGeom == &workshop)
    for (EdgeLoopIter it(pFace); !it.isDone(); it.increment()) workshop.releaseEdge(it.data());
  return err;
}

bool endOfCurveLoopLieOnFace(Face const* face, CurveLoop const* loop, TessEpsCntrl const& tols, bool* endsOnFace) {
  endsOnFace[0] = endsOnFace[1] = true;
  PntOnEdge ends[2];
  if (!intersectCurveLoopWithEdges(face, loop, tols.getVertexEps(), ends, /*numCurves=*/nullptr)) return true;
  for (int end : {0, 1}) endsOnFace[end] = ends[end].m_pEdge != nullptr;
  return false;
}
