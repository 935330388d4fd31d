// Intersections of curves, or of intervals of them, for divided surfaces.
#pragma once

#include "basalt/Containers.h"
#include "curves/CompareSetResult.h"

class GCurve;

// As intersectCurves, with the coarser tolerance of divided surfaces. Output arrays may be null. CSR_FAILURE: bad input.
class DividedSurfIntersectCurvesWrapper {
 public:
  static CompareSetResult mockIntersectCurves(GCurve const* curve1, GCurve const* curve2, bool withinBounds1,
                                              bool withinBounds2, bool normalized1, bool normalized2,
                                              Arr<double>* params1, Arr<double>* params2, Arr<double[3]>* points,
                                              bool findLineOverlaps);
  // Raw parameters. The intervals must lie on the curves, and one output must be given.
  static CompareSetResult mockIntersectCurveIntervals(GCurve const* curve1, double start1, double end1,
                                                      GCurve const* curve2, double start2, double end2,
                                                      Arr<double>* params1, Arr<double>* params2,
                                                      Arr<double[3]>* points, bool findLineOverlaps);
  static CompareSetResult mockIntersectCurveIntervals(GCurve const* curve1, double start1, double end1,
                                                      GCurve const* curve2, bool withinBounds2, Arr<double>* params1,
                                                      Arr<double>* params2, Arr<double[3]>* points,
                                                      bool findLineOverlaps);
};
