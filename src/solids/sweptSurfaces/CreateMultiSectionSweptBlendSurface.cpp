#include "solids/sweptSurfaces/CreateMultiSectionSweptBlendSurface.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/CurveValidation.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/sweptSurfaces/CreateMultiSectionSweptBlendCurve.h"
#include "solids/sweptSurfaces/MultiSectionInterpolationHelper.h"
#include "solids/sweptSurfaces/MultiSectionSweptBlendCurveApproximator.h"
#include "solids/sweptSurfaces/MultiSectionSweptBlendSurfApproximator.h"
#include "solids/sweptSurfaces/SimpleSweptBlends.h"
#include "solids/sweptSurfaces/SweptBlendBoundary.h"
#include "solids/transports/SweptBlendSurfUVData.h"
#include "solids/transports/Transport.h"
#include "surfaces/hermite/HermiteSurf.h"

static char const A_SOURCE[] = "SweepUtils";

namespace {

// Even steps from 0 to 1, as many as the profile with the most points needs.
Err computeProfileTessParams(Arr<GCurve const*> const& profiles, TessEpsCntrl const& tols, Arr<double>* params) {
  int count = 0;
  for (GCurve const* profile : profiles) {
    int profileCount = 0;
    if (profile->getNumTessPnts(tols, &profileCount)) return ERR_FAILURE;
    count = std::max(count, profileCount);
  }
  if (count < 2) return ERR_FAILURE;
  params->append(0);
  for (int i = 1; i + 1 < count; ++i) params->append(params->back() + 1.0 / (count - 1));
  params->append(1);
  return ERR_SUCCESS;
}

Err createHermiteSurfaceByInterpolation(MultiSectionSweptBlendSurfApproximator const& blend,
                                        Arr<GCurve const*> const& profiles, TessEpsCntrl const& tols,
                                        Arr<double> const& vParams, Owner<Surface>* result) {
  if (vParams.size() < 2) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  Arr<double> uParams;
  if (Err const err = computeProfileTessParams(profiles, tols, &uParams)) return err;
  Arr<double[3]> grid;
  grid.reserve(uParams.size() * vParams.size());
  for (double const v : vParams)
    for (double const u : uParams)
      if (blend.evaluateFcn(UV(u, v), grid.extend(), nullptr, nullptr)) return ERR_FAILURE;

  Owner<HermiteSurf> surface(new HermiteSurf);
  bool const periodic[2] = {false, false};
  if (surface->compute(uParams.size(), vParams.size(), grid, periodic, &uParams, &vParams)) return ERR_FAILURE;
  surface->unsetEnvelope();
  surface->updateEnvelopeForPnt(UV(uParams.front(), vParams.front()));
  surface->updateEnvelopeForPnt(UV(uParams.back(), vParams.back()));
  *result = std::move(surface);
  return ERR_SUCCESS;
}

Err approximate(MultiSectionSweptBlendSurfApproximator& blend, CreateSweptSolidOptions const* options,
                Owner<Surface>* result, TrfUV* map) {
  bool const fixedParams[2] = {options && options->getUsePreComputedUParameters(), false};
  bool const reparameterize = !options || options->getReparameterizeHermiteSurfsInCreateMultiSectionSweptBlendSurface();
  Owner<HermiteSurf> surface(new HermiteSurf);
  if (Err const err = surface->approximateFcn(blend, fixedParams, /*evalErr=*/nullptr, reparameterize, map)) return err;
  *result = std::move(surface);
  return ERR_SUCCESS;
}

class MultiSectionBoundary : public SweptBlendBoundary {
 public:
  MultiSectionBoundary(GCurve const& path, double const* extendedPathParams, Arr<double> const& sectionParams,
                       Arr<GCurve const*> const& profiles, MultiSectionInterpolationHelper const& interpolation,
                       Transport const& transport, TessEpsCntrl const& tols, CreateSweptSolidOptions const* options,
                       Arr<double> const* interpolationParams)
      : SweptBlendBoundary(::A_SOURCE, *profiles.front(), *profiles.back(), sectionParams.front(), sectionParams.back(),
                           tols),
        m_path(path),
        m_extendedPathParams(extendedPathParams),
        m_sectionParams(sectionParams),
        m_allProfiles(profiles),
        m_interpolation(interpolation),
        m_transport(transport),
        m_options(options),
        m_interpolationParams(interpolationParams) {}

 private:
  Err makeSideCurve(int side, Owner<GCurve>* curve) override {
    Arr<double[3]> ends(m_allProfiles.size());
    for (int i = 0; i < m_allProfiles.size(); ++i) m_allProfiles[i]->getEnd(side, ends[i]);
    return createMultiSectionSweptBlendCurve(&m_path, m_extendedPathParams, m_sectionParams, ends, m_transport, m_tols,
                                             curve, /*interpolate=*/m_interpolationParams != nullptr,
                                             m_interpolationParams);
  }

  Owner<SplineApproximatorHelper> makeSideFunction(int side) override {
    Arr<double[3]> ends(m_allProfiles.size());
    for (int i = 0; i < m_allProfiles.size(); ++i) m_allProfiles[i]->evaluate(true, side, ends[i]);
    Owner<MultiSectionSweptBlendCurveApproximator> function(new MultiSectionSweptBlendCurveApproximator(
        &m_path, m_extendedPathParams, m_sectionParams, ends, m_interpolation, m_transport, m_options));
    if (!function->isConstructed())
      return A_FAIL(nullptr, 5, "Cannot create a MultiSectionSweptBlendCurveApproximator.");
    return function;
  }

  GCurve const& m_path;
  double const* m_extendedPathParams;
  Arr<double> const& m_sectionParams;
  Arr<GCurve const*> const& m_allProfiles;
  MultiSectionInterpolationHelper const& m_interpolation;
  Transport const& m_transport;
  CreateSweptSolidOptions const* m_options;
  Arr<double> const* m_interpolationParams;  // null: side curves are approximated
};

}

Err createMultiSectionSweptBlendSurface(GCurve const* path, double const* extendedPathParams,
                                        Arr<double> const& sectionParams, Arr<GCurve const*> const& profiles,
                                        Transport const& transport, TessEpsCntrl const& tols, bool bSetSurfEnvelope,
                                        Owner<Surface>* ppSurface, bool* pbFlipOrient, Owner<GCurve>* poSideCurve0,
                                        Owner<GCurve>* poSideCurve1, SweptBlendSurfUVData* pUVData,
                                        CreateSweptSolidOptions const* pOptions, bool interpolate,
                                        Arr<double> const* interpolationParams) {
  if (ppSurface) ppSurface->reset();
  if (pbFlipOrient) *pbFlipOrient = false;
  if (pUVData) pUVData->clear();
  if (!path || !path->isBound() || !ppSurface)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createMultiSectionSweptBlendSurface.");
  if (profiles.size() < 2 || sectionParams.size() != profiles.size() ||
      !std::all_of(profiles.begin(), profiles.end(), GNodeInputValidation::isBoundCurve) ||
      (interpolate && !interpolationParams))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createMultiSectionSweptBlendSurface");

  MultiSectionInterpolationHelper const interpolation(sectionParams);
  if (!interpolation.isConstructed()) return ERR_FAILURE;
  MultiSectionSweptBlendSurfApproximator blend(profiles, sectionParams, path, interpolation, &transport, &tols,
                                               extendedPathParams, pOptions);
  if (!blend.isConstructed()) return ERR_FAILURE;

  // From the blend's parameters to the surface's.
  TrfUV map;
  bool mapIsKnown = false;
  Err err = createMultiSectionSimpleSweptBlendSurface(path, extendedPathParams, sectionParams, profiles, &blend,
                                                      &transport, &tols, bSetSurfEnvelope, pOptions, ppSurface,
                                                      pbFlipOrient, &mapIsKnown, &map);
  if (err == ERR_SINGULAR) return err;
  if (err) {
    mapIsKnown = true;
    if (interpolate) {
      if (createHermiteSurfaceByInterpolation(blend, profiles, tols, *interpolationParams, ppSurface))
        return ERR_FAILURE;
    } else {
      err = approximate(blend, pOptions, ppSurface, &map);
      CreateSweptSolidOptions options = pOptions ? *pOptions : CreateSweptSolidOptions();
      if (err == ERR_FAILURE && !options.getUsePreComputedUParameters()) {
        // Along many bends it takes too many nodes or rounds to refine both ways. As many across as the profiles need
        // will do.
        options.setUsePreComputedUParameters(true);
        MultiSectionSweptBlendSurfApproximator longBlend(profiles, sectionParams, path, interpolation, &transport,
                                                         &tols, extendedPathParams, &options);
        // With nodes to spare, steps that small mean that a Frenet frame turns over. The closest frame takes them where the
        // bend changes at once.
        if (transport.transportType() == TRANSPORT_FRENET && !blend.ranOutOfNodes()) longBlend.refuseHairs();
        err = approximate(longBlend, &options, ppSurface, &map);
      }
      if (err == ERR_SINGULAR) return err;
      if (err)
        return A_FAIL(ERR_FAILURE, 5, "Cannot approximate multi-section swept blend surface by a Hermite surface.");
    }
  }
  return MultiSectionBoundary(*path, extendedPathParams, sectionParams, profiles, interpolation, transport, tols,
                              pOptions, interpolate ? interpolationParams : nullptr)
      .complete(**ppSurface, mapIsKnown ? &map : nullptr, poSideCurve0, poSideCurve1, pUVData);
}
