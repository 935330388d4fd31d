#include "solids/sweptSurfaces/CreateSweptSurface.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/CurveFunctions.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/sweptSurfaces/CreateMultiSectionSweptBlendSurface.h"
#include "solids/sweptSurfaces/CreateSweptBlendSurface_OLD.h"
#include "solids/sweptSurfaces/CreateSweptCurve.h"
#include "solids/transports/SweptBlendSurfUVData.h"
#include "solids/transports/Transport.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SweepUtils";

namespace {

bool isClosed(GCurve const& curve) {
  XYZ ends[2];
  curve.getEnds(ends[0], ends[1]);
  return vecDist(ends[0], ends[1]) <= DOUBLE_EPS;
}

// A line along a planar curve. Sweeps along lines and arcs have simpler surfaces.
Err isRuledSweep(GCurve const& path, GCurve const& profile, bool* isRuled) {
  int dimension = 3;
  if (path.findAffineSpan(&dimension, nullptr, nullptr)) return ERR_FAILURE;
  int const pathType = path.curveType();
  *isRuled = dimension <= 2 && pathType != GCT_LINE && pathType != GCT_ARC && profile.curveType() == GCT_LINE;
  return ERR_SUCCESS;
}

// The surface between the curves that the ends of a line sweep: u runs along them, v along the line.
class RuledSweep {
 public:
  GCurve const& m_path;
  double const* m_extendedPathParams;
  GCurve const& m_profile;
  Transport const& m_transport;
  TessEpsCntrl const& m_tols;

  Err makeSideCurve(int side, Owner<GCurve>* curve) const;
  Err makeSurface(GCurve const& side0, GCurve const& side1, bool setEnvelope, Owner<Surface>* surface,
                  RuledSurf::RuledSurfGeomType* type, bool* flipOrient) const;
  // An analytic surface has parameters of its own, into which points are projected.
  Err findImages(GCurve const* const (&sides)[2], Surface const& surface, bool isAnalytic,
                 SweptBlendSurfUVData* uvData) const;

 private:
  Err project(Surface const& surface, XYZ const& pnt, UV* uv) const;
};

Err RuledSweep::makeSideCurve(int side, Owner<GCurve>* curve) const {
  double pathParams[2], range[2];
  m_path.getEndParams(pathParams);
  std::copy_n(pathParams, 2, range);
  if (m_extendedPathParams) {
    range[0] = std::min(range[0], m_extendedPathParams[0]);
    range[1] = std::max(range[1], m_extendedPathParams[1]);
  }
  XYZ pnt;
  m_profile.getEnd(side, pnt);
  if (Err const err = createSweptCurve(&m_path, pnt, pathParams[0], range, &m_transport, &m_tols, curve))
    return err == ERR_SINGULAR ? err : ERR_FAILURE;
  (*curve)->boundCurve(pathParams);
  return ERR_SUCCESS;
}

Err RuledSweep::makeSurface(GCurve const& side0, GCurve const& side1, bool setEnvelope, Owner<Surface>* surface,
                            RuledSurf::RuledSurfGeomType* type, bool* flipOrient) const {
  Err err = ERR_SUCCESS;
  bool isReversed = false;
  Owner<Surface> ruled = createRuledSurf_DEPRECATED(&side0, &side1, /*point1=*/nullptr, /*point2=*/nullptr, setEnvelope,
                                                    &err, type, &isReversed);
  if (err == ERR_SINGULAR)
    return A_FAIL(ERR_SINGULAR, 5, "Cannot create a ruled surface: a singular surface would result.");
  if (err || !ruled || *type == RuledSurf::RuledSurfBad)
    return A_FAIL(ERR_FAILURE, 5, "Cannot create a ruled surface.");
  // A sweep's normal is that of the profile's direction by the path's.
  *flipOrient = !isReversed;
  *surface = std::move(ruled);
  return ERR_SUCCESS;
}

Err RuledSweep::findImages(GCurve const* const (&sides)[2], Surface const& surface, bool isAnalytic,
                           SweptBlendSurfUVData* uvData) const {
  Arr<double> params;
  Arr<double[3]> pnts;
  for (int side = 0; side < 2; ++side) {
    if (tessellateCurve(sides[side], m_tols, &params, &pnts)) return ERR_FAILURE;
    for (int i = 0; i < params.size(); ++i) {
      UV& uv = uvData->m_sideUVs[side].append(UV(sides[side]->normalizeParam(params[i]), side));
      if (isAnalytic && project(surface, pnts[i], &uv)) return ERR_FAILURE;
    }
  }

  if (tessellateCurve(&m_profile, m_tols, &params, &pnts)) return ERR_FAILURE;
  for (int end = 0; end < 2; ++end) {
    Trf trf;
    if (end == 1 &&
        m_transport.getCurveTransportTrf(&m_path, m_path.getEndParam(0), m_path.getEndParam(1), &trf, nullptr))
      return A_FAIL(ERR_FAILURE, 5, "getCurveTransportTrf failed in createSweptSurface.");
    for (int i = 0; i < params.size(); ++i) {
      UV& uv = uvData->m_profileUVs[end].append(UV(end, m_profile.normalizeParam(params[i])));
      XYZ pnt;
      trf.transformPoint(pnts[i], pnt);
      if (isAnalytic && project(surface, pnt, &uv)) return ERR_FAILURE;
    }
  }
  return ERR_SUCCESS;
}

Err RuledSweep::project(Surface const& surface, XYZ const& pnt, UV* uv) const {
  double dist = 0;
  if (surface.projectPntToSurf(pnt, *uv, &dist))
    return A_FAIL(ERR_FAILURE, 5, "projectPntToSurf failed in createSweptSurface.");
  if (dist > m_tols.getVertexEps()) return A_FAIL(ERR_FAILURE, 5, "Curve tessellation point is far from surface.");
  return ERR_SUCCESS;
}

// What the sweep makes stays with the caller's holders, whatever fails later.
Err createRuledSweep(RuledSweep const& sweep, bool setEnvelope, Owner<Surface>* surface, bool* flipOrient,
                     Owner<GCurve>* sideCurve0, Owner<GCurve>* sideCurve1, SweptBlendSurfUVData* uvData) {
  Owner<GCurve> ownCurves[2];
  Owner<GCurve>* const holders[2] = {sideCurve0 ? sideCurve0 : &ownCurves[0], sideCurve1 ? sideCurve1 : &ownCurves[1]};
  for (int side = 0; side < 2; ++side)
    if (!*holders[side])
      if (Err const err = sweep.makeSideCurve(side, holders[side])) return err;
  GCurve const* const sides[2] = {holders[0]->get(), holders[1]->get()};
  auto type = RuledSurf::RuledSurfBad;
  if (Err const err = sweep.makeSurface(*sides[0], *sides[1], setEnvelope, surface, &type, flipOrient)) return err;
  return uvData ? sweep.findImages(sides, **surface, /*isAnalytic=*/type != RuledSurf::RuledSurfOther, uvData)
                : ERR_SUCCESS;
}

Err carryToEnd(GCurve const& profile, GCurve const& path, Transport const& transport, Owner<GCurve>* carried) {
  Owner<GCurve> copy = profile.copy();
  if (!copy) return A_FAIL(ERR_FAILURE, 5, "Cannot copy profile curve.");
  Trf trf;
  if (transport.getCurveTransportTrf(&path, path.getEndParam(0), path.getEndParam(1), &trf, nullptr) ||
      copy->transform(trf))
    return ERR_FAILURE;
  *carried = std::move(copy);
  return ERR_SUCCESS;
}

}

Err createSweptSurface(GCurve const* pPathCurve, double const* extendedPathParams, GCurve const* pProfileCurve,
                       Transport const* transport, TessEpsCntrl const* tessEpsCntrl, bool bSetSurfEnvelope,
                       Owner<Surface>* ppSurface, bool* pbFlipOrient, Owner<GCurve>* poSideCurve0,
                       Owner<GCurve>* poSideCurve1, SweptBlendSurfUVData* pUVData,
                       CreateSweptSolidOptions const* pOptions) {
  if (ppSurface) ppSurface->reset();
  if (pbFlipOrient) *pbFlipOrient = false;
  if (pUVData) pUVData->clear();
  if (!pPathCurve || !pPathCurve->isBound() || !pProfileCurve || !pProfileCurve->isBound() || !transport ||
      !tessEpsCntrl || !ppSurface || !pbFlipOrient)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createSweptSurface.");
  if (extendedPathParams && !(extendedPathParams[0] < extendedPathParams[1] - DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid extendedPathParams input for createSweptSurface.");
  if (isClosed(*pPathCurve) || isClosed(*pProfileCurve))
    return A_FAIL(ERR_FAILURE, 5, "createSweptSurface does not accept closed path or profile curves.");

  bool isRuled = false;
  if (isRuledSweep(*pPathCurve, *pProfileCurve, &isRuled)) return ERR_FAILURE;
  if (isRuled)
    return createRuledSweep({*pPathCurve, extendedPathParams, *pProfileCurve, *transport, *tessEpsCntrl},
                            bSetSurfEnvelope, ppSurface, pbFlipOrient, poSideCurve0, poSideCurve1, pUVData);

  Owner<GCurve> endProfile;
  if (Err const err = carryToEnd(*pProfileCurve, *pPathCurve, *transport, &endProfile)) return err;
  Err err = ERR_SUCCESS;
  if (pOptions && pOptions->getUseOldCreateSweptBlendSurface()) {
    err = createSweptBlendSurface_OLD(pPathCurve, extendedPathParams, pProfileCurve, endProfile.get(), *transport,
                                      *tessEpsCntrl, bSetSurfEnvelope, ppSurface, pbFlipOrient, poSideCurve0,
                                      poSideCurve1, pUVData, pOptions);
  } else {
    Arr<double> params;
    Arr<GCurve const*> profiles;
    for (int end = 0; end < 2; ++end) {
      params.append(pPathCurve->getEndParam(end));
      profiles.append(end == 0 ? pProfileCurve : endProfile.get());
    }
    err = createMultiSectionSweptBlendSurface(pPathCurve, extendedPathParams, params, profiles, *transport,
                                              *tessEpsCntrl, bSetSurfEnvelope, ppSurface, pbFlipOrient, poSideCurve0,
                                              poSideCurve1, pUVData, pOptions);
  }
  return err == ERR_SUCCESS || err == ERR_SINGULAR ? err : ERR_FAILURE;
}
