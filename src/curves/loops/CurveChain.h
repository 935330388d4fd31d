// Curves that follow each other, before they are copied into a loop.
#pragma once

#include <vector>

#include "basalt/containers/Owner.h"

class CurveLoop;
class GCurve;

struct ChainedCurve {
  GCurve const* curve;
  bool reversed;
};

// Null when a curve can't be copied.
Owner<CurveLoop> makeLoopOfCopies(std::vector<ChainedCurve> const& chain, bool open);
