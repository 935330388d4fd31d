/*
 * Builds chains of pre-edges from curve loops, existing edges or face-surface intersections, and
 * turns a chain into edges. For a curve loop the two ends are first located on the boundary of the
 * face, then each curve is projected; the other two sources bring their ends along. A loop with
 * one end off the boundary is still taken if that end touches an edge the caller names.
 */
#include "intersection/faceSplitting/PreEdgeChain.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "history/FaceHist.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

// Where a loop of curves ends on the boundary

static void evalLoopEnds(GCurve const* first, GCurve const* last, XYZ ends[2]) {
  // The curves are taken to run head to tail, so the loop starts at parameter 0 of the first and
  // ends at parameter 1 of the last.
  first->evaluate(/*normalized=*/true, 0, ends[0]);
  last->evaluate(/*normalized=*/true, 1, ends[1]);
}

static Err findEndsOnBoundary(Face const* face, XYZ const pnts[2], double tol, PntOnEdge ends[2]) {
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
    for (int end : {0, 1}) {
      double t = 0, dist = 0;
      EdgePnt edgePnt;
      if (it.data()->projectPnt(pnts[end], &t, &edgePnt, &dist)) return ERR_FAILURE;
      // If end 0 is near edges 1 and 2 but end 1 is near edge 2 alone, end 0 is first set to edge
      // 1 and then overwritten with edge 2.
      if (dist < tol) ends[end] = PntOnConstEdge(it.data(), t, edgePnt);
    }
    if (ends[0].m_pEdge && ends[1].m_pEdge) return ERR_SUCCESS;
  }
  return ERR_FAILURE;
}

Err intersectCurveLoopWithEdges(Face const* face, CurveLoop const* loop, double tol, PntOnEdge ends[2],
                                int* numCurves) {
  if (!face || !loop || !ends) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to intersectCurveLoopWithEdges.");
  for (Owner<GCurve> const& curve : loop->getCurves())
    if (!curve) return A_FAIL(ERR_FAILURE, 5, "Bad CurveLoop iterator.");
  if (loop->numCurves() == 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in intersectCurveLoopWithEdges.");

  XYZ pnts[2];
  evalLoopEnds(loop->first(), loop->last(), pnts);
  // An edge pointer left from earlier would count as an end already found, so both are reset
  // before the search.
  ends[0] = ends[1] = PntOnEdge();
  if (numCurves) *numCurves = loop->numCurves();
  return findEndsOnBoundary(face, pnts, tol, ends);
}

// Chains

// A loop may end inside the face, on an edge that was made there before.
static bool freeEndLiesOnEdges(CurveLoop const* loop, PntOnEdge const ends[2], Arr<Edge const*> const& edges) {
  // This is also the state after a loop without curves, or with a null one, was refused, so
  // first() and last() aren't asked for those.
  if (!ends[0].m_pEdge && !ends[1].m_pEdge) return false;
  if (ends[0].m_pEdge && ends[1].m_pEdge) return true;  // only another edge couldn't be tested
  XYZ pnts[2];
  evalLoopEnds(loop->first(), loop->last(), pnts);
  int const freeEnd = ends[0].m_pEdge ? 1 : 0;
  for (int i = edges.size() - 1; i >= 0; --i) {
    double dist = 0;
    // A null entry or a failed projection ends the search, even if an edge earlier in the array
    // would fit.
    if (!edges[i] || edges[i]->projectPnt(pnts[freeEnd], nullptr, nullptr, &dist)) return false;
    if (dist < DOUBLE_EPS) return true;
  }
  return false;
}

Err makePreEdgeChainFromCurveLoop(CurveLoop const* loop, Face const* face, TessEpsCntrl const& tols,
                                  Owner<PreEdgeChain>* out, Arr<Edge const*> const* freeEndEdges) {
  if (!loop || !face || !out) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to makePreEdgeChainFromCurveLoop.");
  if (!loop->isOpen()) return ERR_BAD_ARGUMENTS;
  PntOnEdge ends[2];
  if (intersectCurveLoopWithEdges(face, loop, tols.getVertexEps(), ends, /*numCurves=*/nullptr)) {
    if (!freeEndEdges || !freeEndLiesOnEdges(loop, ends, *freeEndEdges)) return ERR_FAILURE;
  }

  // From here on out holds the new chain, and a curve that fails below leaves it there partly
  // filled. The failures above leave out untouched.
  out->reset(new PreEdgeChain);
  PreEdgeChain& chain = **out;
  chain.m_endsSet = true;
  chain.m_pntsOnEdge[0] = ends[0];
  chain.m_pntsOnEdge[1] = ends[1];
  chain.m_preEdges.resize(loop->numCurves());
  for (int i = 0; i < loop->numCurves(); ++i) {
    if (makePreEdgeFromCurve(loop->getCurves()[i].get(), face, tols, &chain.m_preEdges[i])) {
      return A_FAIL(ERR_FAILURE, 5, "makePreEdgeChainFromCurveLoop: Failed to convert curve to PreEdge.");
    }
  }
  return ERR_SUCCESS;
}

void preEdgeChainFromEdgeArr(Arr<Edge*> const& edges, bool endsSet, PntOnEdge const* start, PntOnEdge const* end,
                             PreEdgeChain* out) {
  if (!out) return A_WARN(8, "Bad input to preEdgeChainFromEdgeArr.");
  out->m_preEdges.resize(edges.size());
  for (int i = 0; i < edges.size(); ++i) PreEdgeFromEdge(edges[i], &out->m_preEdges[i]);
  out->m_endsSet = endsSet;
  if (endsSet && start) out->m_pntsOnEdge[0] = *start;
  if (endsSet && end) out->m_pntsOnEdge[1] = *end;
}

void convertXSegToPreEdgeChain(FaceSurfXSeg const& xSeg, Owner<PreEdgeChain>* out) {
  if (!out) return A_WARN(8, "Bad input to convertXSegToPreEdgeChain.");
  out->reset(new PreEdgeChain);
  PreEdgeChain& chain = **out;
  chain.m_endsSet = true;
  for (int end : {0, 1}) chain.m_pntsOnEdge[end] = xSeg.m_pntsOnEdge[end];
  // The tag stays -1 and the arc flag false, so an edge made from this with histType 4 and
  // histThird 2 gets the key {4, -1, 2, -1}.
  chain.m_preEdges.extend().m_edgePnts = xSeg.m_edgePnts;
}

Err makeEdgesFromPreEdgeChain(PreEdgeChain const* chain, int histType, int histThird, Face* face, Geometry* geom,
                              Arr<Edge*>* out, bool oneSided) {
  // Cleared before the check, so a refused call can't leave edges of an earlier one in the array.
  if (out) out->clear();
  if (!face || !geom || !out) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to makeEdgesFromPreEdgeChain.");
  for (PreEdge const& preEdge : chain->m_preEdges) {
    EdgeHist const hist(histType, preEdge.m_tag, histThird, -1);
    Edge* const edge = makeEdgeFromPreEdge(&preEdge, face, oneSided, /*reversed=*/false, geom, &hist);
    if (!edge) return ERR_FAILURE;
    setAllLinks(edge, edge);
    out->append(edge);
  }
  return ERR_SUCCESS;
}
