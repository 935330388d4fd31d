/*
 * Builds a straight segment as a Hermite spline whose end tangents set the speeds at its two ends.
 */
#include "quilts/quilters/LineOfLinearSpeed.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/splines/GHermiteSpline.h"

static char const A_SOURCE[] = "SurfaceQuilt";

Err makeLineCurveWithLinearFirstDerivative(double const* p0, double const* p1, double ratio, Owner<GCurve>& curve) {
  curve.reset();
  if (!p0 || !p1 || !(ratio >= DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Bad arguments for makeLineCurveWithLinearFirstDerivative()");
  Arr<XYZ> pnts;
  pnts.append(p0);
  pnts.append(p1);
  Arr<double> params;
  params.append(0);
  params.append(1);
  // The mean of both end speeds must equal the length, as the parameter runs over 1. Length 4 and
  // ratio 3 give speeds 6 and 2; the spline's cubic term then vanishes.
  XYZ const endTangent = (pnts[1] - pnts[0]) * (2 / (ratio + 1));
  Owner<GHermiteSpline> spline(new GHermiteSpline(pnts, endTangent * ratio, endTangent, /*periodic=*/false, &params));
  if (!spline->isConstructed()) return A_FAIL(ERR_FAILURE, 5, "Failure in Hermite curve construction");
  curve = std::move(spline);
  return ERR_SUCCESS;
}
