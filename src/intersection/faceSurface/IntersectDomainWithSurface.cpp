// Pieces of surfaces with other surfaces, as loops that may be trimmed to the whole face.
#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "intersection/faceSurface/FaceDomainSurfaceIntersection.h"
#include "intersection/faceSurface/FaceSurfXSegToCurve.h"
#include "intersection/faceSurface/IntersectFaceBoundaryWithSurface.h"
#include "intersection/faceSurface/IntersectFaceWithSurface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

Err findEndsWithinFace(Face const* face, FaceSurfXSeg const& xSeg, double tol, bool* endsWithin) {
  if (!face) return A_FAIL(ERR_FAILURE, 5, "invalid input pointers");
  double const* const endUVs[2] = {xSeg.m_edgePnts.front()[0], xSeg.m_edgePnts.back()[0]};
  for (int end = 0; end < 2; ++end) {
    PntWithinState state;
    if (face->isPntWithinFace(endUVs[end], tol, &state)) return ERR_FAILURE;
    endsWithin[end] = state != PNT_OUTSIDE;
  }
  return ERR_SUCCESS;
}

struct Crossing {
  XYZ m_pnt;
  double m_distToCurves;  // to the nearest one, on which it lies as exactly as that curve was approximated
};

Err measureCrossings(Arr<double[3]> const& pnts, OwnerArr<CurveLoop> const& loops, Arr<Crossing>* crossings) {
  for (double const* pnt : pnts) {
    double nearest = UNSET_DOUBLE;
    for (int i = 0; i < loops.size(); ++i) {
      double param, dist;
      if (loops[i]->first()->invertPoint(pnt, &param, &dist)) return ERR_FAILURE;
      nearest = std::min(nearest, dist);
    }
    crossings->append({XYZ(pnt), nearest});
  }
  return ERR_SUCCESS;
}

// Bounds the curve to what lies between its ends within the face and the outermost crossings. *isLeft: that is something.
Err trimCurve(GCurve& curve, bool const* endsWithin, Arr<Crossing> const& crossings, double tol, bool* isLeft) {
  if (!curve.isBound()) return A_FAIL(ERR_FAILURE, 5, "Invalid curve to trim");
  double low = UNSET_DOUBLE, high = -UNSET_DOUBLE;
  if (endsWithin[0]) {
    low = curve.getEndParam(0);
  } else if (endsWithin[1]) {
    high = curve.getEndParam(1);
  }
  for (Crossing const& crossing : crossings) {
    double param, dist;
    bool inside;
    if (curve.projectPoint(crossing.m_pnt, /*foot=*/nullptr, &param, /*normalized=*/false, &dist, &inside,
                           /*extended=*/true)) {
      return ERR_FAILURE;
    }
    // Those of another piece of the intersection don't count, but two pieces may meet at one.
    if (!inside || dist > crossing.m_distToCurves + tol) continue;
    low = std::min(low, param);
    high = std::max(high, param);
  }
  *isLeft = high - DOUBLE_EPS > low;
  if (*isLeft) curve.boundCurve(low, high);
  return ERR_SUCCESS;
}

// endsWithin[i]: whether the start and the end of loop i lie within the face. Curves of which nothing is left go.
Err trimCurveLoopsToFace(Face const& face, Surface const& surface, TessEpsCntrl const& tols, OwnerArr<CurveLoop>& loops,
                         Arr<bool[2]> const& endsWithin, bool omitTouchingPnts) {
  Arr<Edge*> edges;
  Arr<double> edgeParams;
  Arr<EdgePnt> edgePnts;
  Arr<double[2]> surfUVs;
  Arr<double[3]> xyzPnts;
  crs::Set<Edge const*> coincEdges;
  if (intersectFaceBoundaryWithSurface(face, surface, tols, &edges, &edgeParams, &edgePnts, &surfUVs, &xyzPnts,
                                       &coincEdges, omitTouchingPnts)) {
    return ERR_FAILURE;
  }
  Arr<Crossing> crossings;
  if (measureCrossings(xyzPnts, loops, &crossings)) return ERR_FAILURE;
  for (int i = loops.size() - 1; i >= 0; --i) {
    if (endsWithin[i][0] && endsWithin[i][1]) continue;
    bool isLeft;
    if (trimCurve(*loops[i]->first(), endsWithin[i], crossings, tols.getVertexEps(), &isLeft)) return ERR_FAILURE;
    if (!isLeft) loops.remove(i);
  }
  return ERR_SUCCESS;
}

}

Err FaceDomainSurfaceIntersection::computeIntersection(Surface const& surface, OwnerArr<CurveLoop>& loops,
                                                       bool openOnly, bool trimToFace, bool omitTouchingPnts) const {
  if (!m_constructedOK) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  loops.clear();
  if (!openOnly) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Closed loop intersection is not yet handled");
  Arr<FaceSurfXSeg> xSegs;
  if (intersectFaceWithSurfaceOrFail(*m_pDomainFace, surface, m_tessEpsCntrl, &xSegs)) return ERR_FAILURE;

  Arr<bool[2]> endsWithin;
  for (FaceSurfXSeg const& xSeg : xSegs) {
    Owner<GCurve> curve;
    if (faceSurfXSegToCurve(xSeg, m_pDomainFace, &surface, curve, /*mode=*/-1) || !curve) return ERR_FAILURE;
    Owner<CurveLoop> loop(new CurveLoop(/*open=*/true));
    loop->appendOwned(std::move(curve));
    loops.append(std::move(loop));
    if (trimToFace && findEndsWithinFace(m_pFace, xSeg, m_tessEpsCntrl.getVertexEps(), endsWithin.extend()))
      return ERR_FAILURE;
  }
  if (!trimToFace || xSegs.empty()) return ERR_SUCCESS;
  return trimCurveLoopsToFace(*m_pFace, surface, m_tessEpsCntrl, loops, endsWithin, omitTouchingPnts) ? ERR_FAILURE
                                                                                                      : ERR_SUCCESS;
}
