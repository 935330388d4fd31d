#include "surfaces/ProfileCurve.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/CurveCast.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "pictor/curves/splines/SplineFunctions.h"

static char const A_SOURCE[] = "Surface";

Owner<GCurve> copyAsProfile(GCurve const& curve) {
  Owner<GCurve> result;
  if (auto const* const nurbs = curveCast<GNurbSpline>(&curve))
    result = convertGNurbSplineToHermiteSpline(nurbs);
  else if (curve.curveType() == GCT_NURBS)
    A_WARN(8, "curveType() and downcast disagree.");
  if (!result) result = curve.copy();
  double range[2];
  if (result && !result->isBound() && !result->getGeomParamRange(range)) result->boundCurve(range);
  return result;
}
