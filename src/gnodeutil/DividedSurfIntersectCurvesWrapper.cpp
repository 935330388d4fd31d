/*
 * All entry points end in one call of intersectCurves with the coarse tolerance switched on. The
 * interval versions check their input, cut copies of the curves down to the intervals and ask for
 * crossings within bounds, so that an interval acts as the bounds of its curve. Nothing is kept
 * here between calls.
 */
#include "gnodeutil/DividedSurfIntersectCurvesWrapper.h"

#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "MockUtils";

// The negated test also refuses NaN and intervals shorter than DOUBLE_EPS. A bound curve from 0 to
// 1 takes 0.2 to 0.8 but not 0.5 to 1.5; a curve without bounds takes both.
static bool isIntervalOf(GCurve const& curve, double start, double end) {
  if (!(start + DOUBLE_EPS <= end)) return false;
  return !curve.isBound() || (start >= curve.getEndParam(0) - DOUBLE_EPS && end <= curve.getEndParam(1) + DOUBLE_EPS);
}

// The caller's curve stays as it is: other threads may read it.
static Owner<GCurve> copyInterval(GCurve const& curve, double start, double end) {
  Owner<GCurve> copy = curve.copy();
  copy->boundCurve(start, end);
  return copy;
}

CompareSetResult DividedSurfIntersectCurvesWrapper::mockIntersectCurves(GCurve const* curve1, GCurve const* curve2,
                                                                        bool withinBounds1, bool withinBounds2,
                                                                        bool normalized1, bool normalized2,
                                                                        Arr<double>* params1, Arr<double>* params2,
                                                                        Arr<double[3]>* points, bool findLineOverlaps) {
  // Handed on by address, so it has to live until the call returns.
  IntersectCurvesOptionsForDividedSurfaces const options{.useCoarseTolerance = true};
  return intersectCurves(curve1, curve2, withinBounds1, withinBounds2, normalized1, normalized2, params1, params2,
                         points, findLineOverlaps, /*pMapForPoints=*/nullptr, /*reserved=*/false,
                         /*dontCacheCurve1=*/false, &options);
}

CompareSetResult DividedSurfIntersectCurvesWrapper::mockIntersectCurveIntervals(
    GCurve const* curve1, double start1, double end1, GCurve const* curve2, double start2, double end2,
    Arr<double>* params1, Arr<double>* params2, Arr<double[3]>* points, bool findLineOverlaps) {
  // The null tests come first, because the interval checks dereference the curves. One curve given
  // twice is refused.
  if (!curve1 || !curve2 || curve1 == curve2 || (!params1 && !params2 && !points) ||
      !isIntervalOf(*curve1, start1, end1) || !isIntervalOf(*curve2, start2, end2))
    return A_FAIL(CSR_FAILURE, 8, "Abused by bad arguments");
  // The copies are temporaries that last until the end of this statement, thus through the whole
  // call.
  return mockIntersectCurves(copyInterval(*curve1, start1, end1).get(), copyInterval(*curve2, start2, end2).get(),
                             /*withinBounds1=*/true, /*withinBounds2=*/true, /*normalized1=*/false,
                             /*normalized2=*/false, params1, params2, points, findLineOverlaps);
}

CompareSetResult DividedSurfIntersectCurvesWrapper::mockIntersectCurveIntervals(
    GCurve const* curve1, double start1, double end1, GCurve const* curve2, bool withinBounds2, Arr<double>* params1,
    Arr<double>* params2, Arr<double[3]>* points, bool findLineOverlaps) {
  if (!curve1 || curve1 == curve2 || (!params1 && !params2 && !points) || !isIntervalOf(*curve1, start1, end1))
    return A_FAIL(CSR_FAILURE, 8, "Abused by bad arguments");
  // Only the first curve is copied and cut; the second goes in itself, and withinBounds2 says
  // whether its own bounds count.
  return mockIntersectCurves(copyInterval(*curve1, start1, end1).get(), curve2, /*withinBounds1=*/true, withinBounds2,
                             /*normalized1=*/false, /*normalized2=*/false, params1, params2, points, findLineOverlaps);
}
