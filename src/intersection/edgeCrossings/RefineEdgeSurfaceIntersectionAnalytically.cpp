#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/RefineEdgeSurfaceIntersection.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtilsInternal";

namespace {

struct ArcHit {
  UV surfUV;
  double param = 0;
  XYZ pnt;
};

// The meeting of the surface and the arc that is nearest to a point.
Err findNearestHit(Surface const& surface, GCurve const& arc, XYZ const& pnt, ArcHit* hit) {
  Arr<double[2]> uvs;
  Arr<double> params;
  Arr<double[3]> pnts;
  Err err = ERR_SUCCESS;
  CompareSetResult const result =
      intersectSurfWithCurve(&surface, &arc, /*bounded=*/true, /*normalized=*/true, &uvs, &params, &pnts, &err);
  if (result != CSR_POINTS || err) return ERR_FAILURE;
  if (pnts.empty()) return A_FAIL(ERR_FAILURE, 5, "Inconsistency: no intersection points.");

  int nearest = pnts.size() == 1 ? 0 : -1;
  double minDist = UNSET_DOUBLE;
  for (int i = 0; i < pnts.size() && pnts.size() > 1; ++i) {
    double const dist = vecDist(pnts[i], pnt);
    if (!(dist < minDist)) continue;
    minDist = dist;
    nearest = i;
  }
  if (nearest < 0) return A_FAIL(ERR_FAILURE, 5, "minIdx is unset.");
  *hit = {uvs[nearest], params[nearest], pnts[nearest]};
  return ERR_SUCCESS;
}

Err projectOnSide(Edge const& edge, int side, XYZ const& pnt, double const* guess, double* uv) {
  Face const* const face = edge.getFace(side);
  if (!face) return A_FAIL(ERR_FAILURE, 5, "Edge has no face on requested side.");
  Surface const* const surface = face->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
  double dist = 0;
  if (surface->projectPntToSurfwGuess(pnt, uv, &dist, guess))
    return A_FAIL(ERR_FAILURE, 5, "projectPntToSurfwGuess failed unexpectedly.");
  return ERR_SUCCESS;
}

}

Err refineEdgeSurfaceIntersectionAnalytically(Edge const* edge, Surface const* surface, double const* surfUV,
                                              EdgePnt const* pnt, double* newSurfUV, double* newUV0, double* newUV1,
                                              double* param) {
  // An output may be the storage of an input.
  double* const newUVs[2] = {newUV0, newUV1};
  if (newSurfUV && newSurfUV != surfUV) newSurfUV[0] = newSurfUV[1] = 0;
  for (int side = 0; side < 2; ++side) {
    double* const uv = newUVs[side];
    if (uv && !(pnt && uv == (*pnt)[side])) uv[0] = uv[1] = 0;
  }
  if (param) *param = 0;
  if (!edge || !surface || !surfUV || !pnt)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for refineEdgeSurfaceIntersectionAnalytically.");
  if (!edge->is3DArc()) return ERR_FAILURE;
  Owner<GCurve> const arc = edge->convertToCrv(nullptr, /*simpleCurvesOnly=*/true, /*tightFitTol=*/true,
                                               /*orientAlongEdge=*/true, /*noLineOrArcFit=*/false);
  if (!arc || arc->curveType() != GCT_ARC)
    return A_FAIL(ERR_FAILURE, 5, "Edge is 3D arc but the converted curve is not.");

  XYZ guess;
  surface->evaluate(surfUV, guess);
  ArcHit hit;
  if (findNearestHit(*surface, *arc, guess, &hit)) return ERR_FAILURE;
  if (newUV0 || newUV1) {
    EdgePnt stored;
    if (edge->evalUV(hit.param, &stored)) return ERR_FAILURE;
    for (int side = 0; side < 2; ++side)
      if (newUVs[side] && projectOnSide(*edge, side, hit.pnt, stored[side], newUVs[side])) return ERR_FAILURE;
  }
  if (param) *param = hit.param;
  if (newSurfUV) {
    newSurfUV[0] = hit.surfUV.u;
    newSurfUV[1] = hit.surfUV.v;
  }
  return ERR_SUCCESS;
}
