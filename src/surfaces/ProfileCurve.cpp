#include "surfaces/ProfileCurve.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveCast.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "pictor/curves/splines/SplineFunctions.h"

static char const A_SOURCE[] = "Surface";

// A curve rests at an end on which it has a control point too, and a surface along it would have no tangent plane there.
// Its points move by less than the trace of speed that it gets.
static void setInMotionAtEnds(GHermiteSpline& spline) {
  constexpr double TRACE = 1e-6;
  if (spline.isDegenerate(TRACE)) return;
  double const ends[2] = {spline.getParams()[0], spline.getParams().back()}, length = ends[1] - ends[0];
  for (int end : {0, 1}) {
    double* const tangent = spline.getTangentsFW()[end ? spline.getNumParams() - 1 : 0];
    if (vecLength(tangent) * length >= TRACE) continue;
    XYZ dir;
    spline.evaluate(/*normalized=*/false, ends[end], /*P=*/nullptr, /*D1=*/nullptr, /*D2=*/nullptr, dir);
    vecScale(dir, TRACE / length, tangent);
  }
}

Owner<GCurve> copyAsProfile(GCurve const& curve) {
  Owner<GCurve> result;
  if (auto const* const nurbs = curveCast<GNurbSpline>(&curve)) {
    Owner<GHermiteSpline> spline = convertGNurbSplineToHermiteSpline(nurbs);
    if (spline) setInMotionAtEnds(*spline);
    result = std::move(spline);
  } else if (curve.curveType() == GCT_NURBS)
    A_WARN(8, "curveType() and downcast disagree.");
  if (!result) result = curve.copy();
  double range[2];
  if (result && !result->isBound() && !result->getGeomParamRange(range)) result->boundCurve(range);
  return result;
}
