#include "solids/sweptSurfaces/CreateSweptBlendCurve_OLD.h"

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/sweptSurfaces/CoaxialArc.h"
#include "solids/sweptSurfaces/FitSweptSpline.h"
#include "solids/sweptSurfaces/SweptBlendCurveApproximator.h"
#include "solids/transports/Transport.h"

static char const A_SOURCE[] = "SweepUtils_OLD";

namespace {

// Empty when there is no exact answer.
Err makeExactCurve(GCurve const& path, double const (*points)[3], Transport const& transport, double eps,
                   Owner<GCurve>* result) {
  bool isParallel = false;
  if (transport.isParallel(&path, &isParallel)) return ERR_FAILURE;
  if (!isParallel) return ERR_SUCCESS;
  if (path.curveType() == GCT_LINE) result->reset(new GLine(points[0], points[1]));
  if (path.curveType() != GCT_ARC) return ERR_SUCCESS;
  Owner<GArc> arc;
  if (Err const err = makeCoaxialArc(path, points[0], points[1], eps, A_SOURCE, &arc)) return err;
  *result = std::move(arc);
  return ERR_SUCCESS;
}

Err approximateCurve(GCurve const& path, double const* range, double const (*points)[3], Transport const& transport,
                     TessEpsCntrl const& tols, Owner<GCurve>* result) {
  SweptBlendCurveApproximator approximator(&path, range, points, &transport, &tols);
  if (!approximator.isConstructed()) return ERR_FAILURE;
  approximator.setTangencyTolFactor(5);
  return fitSweptSpline(approximator, A_SOURCE, "Cannot approximate swept blend curve by a Hermite spline.", result);
}

Err boundToPoints(double const (*points)[3], GCurve* curve) {
  double params[2];
  for (int end = 0; end < 2; ++end)
    if (curve->projectPoint(points[end], nullptr, &params[end])) return ERR_FAILURE;
  if (!(params[1] > params[0] + DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Degenerate or inverted parameter range.");
  curve->boundCurve(params);
  return ERR_SUCCESS;
}

}

Err createSweptBlendCurve_OLD(GCurve const* path, double const* extendedPathParams, double const (*points)[3],
                              Transport const& transport, TessEpsCntrl const& tols, Owner<GCurve>* result) {
  if (result) result->reset();
  if (!path || !path->isBound() || !points || !result)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for createSweptBlendCurve_OLD.");
  double pathParams[2];
  path->getEndParams(pathParams);
  double const* const range = extendedPathParams ? extendedPathParams : pathParams;
  if (!(range[0] < pathParams[0] + DOUBLE_EPS && range[1] > pathParams[1] - DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input extendedPathParams must contain the sweep path's domain.");
  if (!(range[1] > range[0] + DOUBLE_EPS)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Degenerate or inverted domain.");

  Owner<GCurve> curve;
  if (Err const err = makeExactCurve(*path, points, transport, tols.getVertexEps(), &curve)) return err;
  if (!curve)
    if (Err const err = approximateCurve(*path, range, points, transport, tols, &curve)) return err;
  if (Err const err = boundToPoints(points, curve.get())) return err;
  *result = std::move(curve);
  return ERR_SUCCESS;
}
