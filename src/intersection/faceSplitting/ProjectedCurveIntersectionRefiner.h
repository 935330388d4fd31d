// The host's part in the intersections of projected curves.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;

class ProjectedCurveIntersectionRefiner {
 public:
  virtual ~ProjectedCurveIntersectionRefiner() = 0;

  // Called once for each curve, before its projection is extended or trimmed. A failure ends the split.
  virtual Err registerProjectedCurve(GCurve const* curve, GCurve const* projectedCurve) const = 0;

  // Improves the results of intersectCurves, called with these curves and flags, in place. Entry i of each array belongs to
  // one crossing; parameters are raw. After a failure the arrays are used as they stand.
  virtual Err refineIntersections(GCurve const* curve1, GCurve const* curve2, bool withinBounds1, bool withinBounds2,
                                  bool normalized1, bool normalized2, Arr<double>* params1, Arr<double>* params2,
                                  Arr<double[3]>* points) const = 0;
};

inline ProjectedCurveIntersectionRefiner::~ProjectedCurveIntersectionRefiner() = default;
