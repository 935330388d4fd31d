#include "solids/sweptSurfaces/CreateSweptBlendSurface_OLD.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/CurveValidation.h"
#include "solids/sweptSurfaces/CreateSweptBlendCurve_OLD.h"
#include "solids/sweptSurfaces/SimpleSweptBlends.h"
#include "solids/sweptSurfaces/SweptBlendBoundary.h"
#include "solids/sweptSurfaces/SweptBlendCurveApproximator.h"
#include "solids/sweptSurfaces/SweptBlendSurfApproximator.h"
#include "solids/transports/SweptBlendSurfUVData.h"
#include "surfaces/hermite/HermiteSurf.h"

static char const A_SOURCE[] = "SweepUtils_OLD";

using GNodeInputValidation::isBoundCurve;

namespace {

Err approximate(SweptBlendSurfApproximator& blend, Owner<Surface>* result) {
  Owner<HermiteSurf> surface(new HermiteSurf);
  if (Err const err = surface->approximateFcn(blend))
    return err == ERR_SINGULAR ? err
                               : A_FAIL(ERR_FAILURE, 5, "Cannot approximate swept blend surface by a Hermite surface.");
  *result = std::move(surface);
  return ERR_SUCCESS;
}

class TwoProfileBoundary : public SweptBlendBoundary {
 public:
  TwoProfileBoundary(GCurve const& path, double const* extendedPathParams, GCurve const& start, GCurve const& end,
                     Transport const& transport, TessEpsCntrl const& tols)
      : SweptBlendBoundary(::A_SOURCE, start, end, path.getEndParam(0), path.getEndParam(1), tols),
        m_path(path),
        m_extendedPathParams(extendedPathParams),
        m_transport(transport) {}

 private:
  Err makeSideCurve(int side, Owner<GCurve>* curve) override {
    double pnts[2][3];
    for (int k = 0; k < 2; ++k) m_profiles[k]->getEnd(side, pnts[k]);
    return createSweptBlendCurve_OLD(&m_path, m_extendedPathParams, pnts, m_transport, m_tols, curve);
  }

  Owner<SplineApproximatorHelper> makeSideFunction(int side) override {
    double pnts[2][3];
    for (int k = 0; k < 2; ++k) m_profiles[k]->evaluate(true, side, pnts[k]);
    Owner<SweptBlendCurveApproximator> function(
        new SweptBlendCurveApproximator(&m_path, /*sweepParams=*/nullptr, pnts, &m_transport, &m_tols));
    if (!function->isConstructed()) return A_FAIL(nullptr, 5, "Cannot create a SweptBlendCurveApproximator.");
    return function;
  }

  GCurve const& m_path;
  double const* m_extendedPathParams;
  Transport const& m_transport;
};

}

Err createSweptBlendSurface_OLD(GCurve const* path, double const* extendedPathParams, GCurve const* startProfile,
                                GCurve const* endProfile, Transport const& transport, TessEpsCntrl const& tols,
                                bool bSetSurfEnvelope, Owner<Surface>* ppSurface, bool* pbFlipOrient,
                                Owner<GCurve>* poSideCurve0, Owner<GCurve>* poSideCurve1, SweptBlendSurfUVData* pUVData,
                                CreateSweptSolidOptions const* pOptions) {
  if (ppSurface) ppSurface->reset();
  if (pbFlipOrient) *pbFlipOrient = false;
  if (pUVData) pUVData->clear();
  if (!isBoundCurve(path) || !isBoundCurve(startProfile) || !isBoundCurve(endProfile) || !ppSurface)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createSweptBlendSurface_OLD.");
  if (startProfile->isDegenerate(DOUBLE_EPS) && endProfile->isDegenerate(DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Both profile curves are degenerate.");
  SweptBlendSurfApproximator blend(startProfile, endProfile, path, &transport, &tols, extendedPathParams, pOptions);
  if (!blend.isConstructed()) return ERR_FAILURE;

  // From the blend's parameters to the surface's.
  TrfUV map;
  bool mapIsKnown = false;
  Err err = createSimpleSweptBlendSurface(path, extendedPathParams, startProfile, endProfile, &blend, &transport, &tols,
                                          bSetSurfEnvelope, ppSurface, pbFlipOrient, &mapIsKnown, &map);
  if (err == ERR_SINGULAR) return err;
  if (err) {
    if (err != ERR_NOT_APPLICABLE)
      A_WARN(5, "Analytic branch of createSweptBlendSurface_OLD failed; resorting to numerical branch.");
    mapIsKnown = true;
    err = approximate(blend, ppSurface);
    if (err) return err;
  }
  return TwoProfileBoundary(*path, extendedPathParams, *startProfile, *endProfile, transport, tols)
      .complete(**ppSurface, mapIsKnown ? &map : nullptr, poSideCurve0, poSideCurve1, pUVData);
}
