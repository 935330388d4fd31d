// Places along a curve: its crossings with surfaces are searched between neighbouring ones.
#pragma once

#include <vector>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class GCurve;

struct CurveStations {
  double range[2] = {0, 0};    // raw parameters
  std::vector<double> params;  // ascending
  Arr<XYZ> pnts;               // at these
  AffineSpan span;             // of the curve, where stations are kept for many planes
};

// All but the span. bounded: within the curve's bounds, else as far as it naturally goes.
Err findCurveStations(GCurve const& curve, bool bounded, CurveStations* stations);
