#include "solids/sweptSurfaces/SweptBlendBoundary.h"

#include <algorithm>

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "solids/transports/SweptBlendSurfUVData.h"
#include "surfaces/Surface.h"

namespace {

// As many as edges on the curve have points.
Err makeSamples(GCurve const& curve, TessEpsCntrl const& tols, Arr<UV>* samples) {
  int count = 0;
  if (curve.getNumTessPnts(tols, &count)) return ERR_FAILURE;
  samples->resize(std::max(count, 2));
  return ERR_SUCCESS;
}

Err mapSample(TrfUV const& map, UV* uv) { return map.isIdentity() ? ERR_SUCCESS : map.transformPoint(*uv); }

}

Err SweptBlendBoundary::complete(Surface const& surface, TrfUV const* map, Owner<GCurve>* sideCurve0,
                                 Owner<GCurve>* sideCurve1, SweptBlendSurfUVData* uvData) {
  Owner<GCurve> ownCurves[2];
  Owner<GCurve>* holders[2] = {sideCurve0, sideCurve1};
  for (int side = 0; side < 2; ++side) {
    if (!holders[side] && uvData) holders[side] = &ownCurves[side];
    if (!holders[side] || *holders[side]) continue;
    if (Err const err = makeSideCurve(side, holders[side])) return err == ERR_SINGULAR ? err : ERR_FAILURE;
  }
  if (!uvData) return ERR_SUCCESS;

  if (!(m_pathParams[1] - m_pathParams[0] > DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Degenerate path curve.");
  for (int k = 0; k < 2; ++k) {
    if (Err const err = findProfileImage(k, surface, map, &uvData->m_profileUVs[k])) return err;
    uvData->m_profileIsArc[k] = m_profiles[k]->curveType() == GCT_ARC;
  }
  for (Owner<GCurve> const* holder : holders)
    if (!*holder || !(*holder)->isBound()) return A_FAIL(ERR_FAILURE, 5, "Null or unbounded side curve.");
  for (int side = 0; side < 2; ++side) {
    GCurve const& curve = **holders[side];
    if (Err const err = findSideImage(side, curve, surface, map, &uvData->m_sideUVs[side])) return err;
    uvData->m_sideIsArc[side] = curve.curveType() == GCT_ARC;
  }
  return ERR_SUCCESS;
}

Err SweptBlendBoundary::findProfileImage(int k, Surface const& surface, TrfUV const* map, Arr<UV>* image) const {
  GCurve const& profile = *m_profiles[k];
  if (makeSamples(profile, m_tols, image)) return ERR_FAILURE;
  for (int i = 0; i < image->size(); ++i) {
    double const share = double(i) / (image->size() - 1);
    UV& uv = (*image)[i] = UV(share, m_pathParams[k]);
    if (map) {
      if (mapSample(*map, &uv)) return ERR_FAILURE;
      continue;
    }
    XYZ pnt;
    profile.evaluate(true, share, pnt);
    Err const err = projectPoint(surface, pnt, "Profile curve does not lie on swept blend surface!", &uv);
    if (err && err != ERR_SINGULAR) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

// At even steps along the path; the side curve only tells how many.
Err SweptBlendBoundary::findSideImage(int side, GCurve const& curve, Surface const& surface, TrfUV const* map,
                                      Arr<UV>* image) {
  if (makeSamples(curve, m_tols, image)) return ERR_FAILURE;
  Owner<SplineApproximatorHelper> function;
  if (!map) {
    function = makeSideFunction(side);
    if (!function) return ERR_FAILURE;
  }
  int apex = -1;
  for (int i = 0; i < image->size(); ++i) {
    double const share = double(i) / (image->size() - 1);
    UV& uv = (*image)[i] = UV(side, m_pathParams[0] + share * (m_pathParams[1] - m_pathParams[0]));
    if (map) {
      if (mapSample(*map, &uv)) return ERR_FAILURE;
      continue;
    }
    XYZ pnt;
    if (function->evaluateFcn(uv.v, pnt, nullptr)) return ERR_FAILURE;
    Err const err = projectPoint(surface, pnt, "Side curve is farther than expected from swept blend surface.", &uv);
    if (err == ERR_SINGULAR) {
      apex = i;
    } else if (err) {
      return ERR_FAILURE;
    }
  }
  // Any angle names the apex, but the side runs into it straight.
  if (apex >= 0) (*image)[apex].u = (*image)[apex == 0 ? 1 : apex - 1].u;
  return ERR_SUCCESS;
}

Err SweptBlendBoundary::projectPoint(Surface const& surface, XYZ const& pnt, char const* warning, UV* uv) const {
  double dist = 0;
  Err const err = surface.projectPntToSurf(pnt, *uv, &dist);
  if (err && err != ERR_SINGULAR) return ERR_FAILURE;
  return dist > m_tols.getVertexEps() ? A_FAIL(ERR_FAILURE, 5, "%s", warning) : err;
}
