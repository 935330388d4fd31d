#include "intersection/surfaceSurface/IntersectSurfacesThroughPoint.h"

#include <utility>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceSurface/IntersectSurfaces.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

// A cylinder and a ruled surface that has a ruling along the axis there.
Err findCommonRuling(Surface const* s1, Surface const* s2, XYZ const& pnt, OwnerArr<GCurve>* curves) {
  if (s1->surfaceType() == SURF_TYPE_RULEDSURF) std::swap(s1, s2);
  if (s1->surfaceType() != SURF_TYPE_CYLSURF || s2->surfaceType() != SURF_TYPE_RULEDSURF) return ERR_FAILURE;
  auto const* const cyl = surfaceCast<CylSurf>(s1);
  double uv[2], D1[2][3];
  if (!cyl || s2->projectPntToSurf(pnt, uv)) return ERR_FAILURE;
  s2->evaluate(uv, nullptr, D1);
  if (!vecsAreParallel(D1[1], cyl->getAxis())) return ERR_FAILURE;
  curves->append(new GLine(false, pnt, cyl->getAxis()));
  return ERR_SUCCESS;
}

bool passesThrough(GCurve const& curve, XYZ const& pnt, double tol, double* t) {
  double dist = UNSET_DOUBLE;
  return !curve.invertPoint(pnt, t, &dist) && dist <= tol;
}

}

Err intersectSurfacesThroughPoint(Surface const* pSurf1, Surface const* pSurf2, XYZ const& pnt,
                                  TessEpsCntrl const& tessEps, bool bAnalyticOnly, Owner<GCurve>* pCurve,
                                  double* pParam, XYZ const* pOtherPnt) {
  if (pCurve) pCurve->reset();
  if (pParam) *pParam = 0;
  if (!pSurf1 || !pSurf2 || !pCurve)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for intersectSurfacesThroughPoint.");
  OwnerArr<GCurve> curves;
  if (intersectSurfaces(pSurf1, pSurf2, &curves, bAnalyticOnly)) {
    curves.clear();
    if (findCommonRuling(pSurf1, pSurf2, pnt, &curves)) return ERR_FAILURE;
  }
  int found = -1;
  double param = 0;
  for (int i = 0; i < curves.size(); ++i) {
    double t = 0, other = 0;
    if (!passesThrough(*curves[i], pnt, tessEps.getVertexEps(), &t) ||
        (pOtherPnt && !passesThrough(*curves[i], *pOtherPnt, tessEps.getVertexEps(), &other)))
      continue;
    if (found >= 0) return ERR_FAILURE;
    found = i;
    param = t;
  }
  if (found < 0) return ERR_FAILURE;
  pCurve->reset(curves.release(found));
  if (pParam) *pParam = param;
  return ERR_SUCCESS;
}
