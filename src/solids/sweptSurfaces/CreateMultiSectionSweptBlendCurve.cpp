#include "solids/sweptSurfaces/CreateMultiSectionSweptBlendCurve.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "solids/sweptSurfaces/FitSweptSpline.h"
#include "solids/sweptSurfaces/MultiSectionInterpolationHelper.h"
#include "solids/sweptSurfaces/MultiSectionSweptBlendCurveApproximator.h"
#include "solids/sweptSurfaces/SimpleSweptBlends.h"

static char const A_SOURCE[] = "SweepUtils";

namespace {

// The spline may go on beyond the sections.
Err boundToSections(Arr<double[3]> const& sectionPnts, GCurve* curve) {
  double range[2];
  for (int end = 0; end < 2; ++end)
    if (curve->projectPoint(end == 0 ? sectionPnts.front() : sectionPnts.back(), nullptr, &range[end],
                            /*normalized=*/false, /*dist=*/nullptr, /*inside=*/nullptr, /*extended=*/true))
      return ERR_FAILURE;
  if (!(range[1] > range[0] + DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Degenerate or inverted parameter range.");
  curve->boundCurve(range);
  return ERR_SUCCESS;
}

}

Err createMultiSectionSweptBlendCurve(GCurve const* path, double const* extendedPathParams,
                                      Arr<double> const& sectionParams, Arr<double[3]> const& sectionPnts,
                                      Transport const& transport, TessEpsCntrl const& tols, Owner<GCurve>* result,
                                      bool interpolate, Arr<double> const* interpolationParams) {
  if (result) result->reset();
  if (!path || !path->isBound() || !result) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  if (sectionParams.size() < 2 || sectionPnts.size() != sectionParams.size() || (interpolate && !interpolationParams))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createMultiSectionSweptBlendCurve");
  if (!createMultiSectionSimpleSweptBlendCurve(path, sectionParams, sectionPnts, &transport, &tols, result))
    return ERR_SUCCESS;

  result->reset();
  MultiSectionInterpolationHelper const interpolation(sectionParams);
  if (!interpolation.isConstructed()) return ERR_FAILURE;
  MultiSectionSweptBlendCurveApproximator approximator(path, extendedPathParams, sectionParams, sectionPnts,
                                                       interpolation, transport, /*options=*/nullptr);
  if (!approximator.isConstructed()) return ERR_FAILURE;
  if (interpolate) return createHermiteCurveByInterpolation(approximator, *interpolationParams, result);

  approximator.setTangencyTolFactor(5);
  Owner<GCurve> spline;
  if (Err const err = fitSweptSpline(approximator, A_SOURCE,
                                     "Cannot approximate muti-section swept blend curve by a Hermite spline.", &spline))
    return err;
  if (Err const err = boundToSections(sectionPnts, spline.get())) return err;
  *result = std::move(spline);
  return ERR_SUCCESS;
}

Err createHermiteCurveByInterpolation(SplineApproximatorHelper& approximator, Arr<double> const& params,
                                      Owner<GCurve>* result) {
  if (result) result->reset();
  if (!result || params.size() < 2) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  Arr<double[3]> pnts(params.size());
  for (int i = 0; i < params.size(); ++i)
    if (approximator.evaluateFcn(params[i], pnts[i], nullptr)) return ERR_FAILURE;
  Owner<GHermiteSpline> spline(
      new GHermiteSpline(pnts, /*startTangent=*/nullptr, /*endTangent=*/nullptr, /*periodic=*/false));
  if (!spline->isConstructed()) return A_FAIL(ERR_FAILURE, 5, "Failure in Hermite curve creation by interpolation");
  // Edges and side curves need bounds.
  spline->boundCurve(spline->getParams().front(), spline->getParams().back());
  *result = std::move(spline);
  return ERR_SUCCESS;
}
