#include "solids/sweptSurfaces/FitSweptSpline.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/splines/GHermiteSpline.h"

Err fitSweptSpline(SplineApproximatorHelper& function, char const* A_SOURCE, char const* failure,
                   Owner<GCurve>* result) {
  Owner<GHermiteSpline> spline(new GHermiteSpline);
  if (Err const err = spline->approximateFcn(function))
    return err == ERR_SINGULAR ? err : A_FAIL(ERR_FAILURE, 5, "%s", failure);
  bool isSingular = false, selfIntersects = false;
  if (spline->findSingularitiesAndSelfIntersections(&isSingular, &selfIntersects))
    A_WARN(5, "findSingularitiesAndSelfIntersections failed; Hermite spline may be singular.");
  if (isSingular || selfIntersects) return ERR_SINGULAR;
  *result = std::move(spline);
  return ERR_SUCCESS;
}
