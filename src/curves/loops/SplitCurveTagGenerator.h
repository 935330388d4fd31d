// Tags for the two pieces of a curve that is split.
#pragma once

#include "basalt/Codes.h"

class GCurve;

class SplitCurveTagGenerator {
 public:
  virtual ~SplitCurveTagGenerator() = default;
  // Here two fresh tags; -1 without a curve.
  virtual Err getSplitTags(GCurve const* curve, int& tag1, int& tag2);
};
