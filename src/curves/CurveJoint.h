// Gaps of curves.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/curves/Tolerances.h"

class GCurve;

// The two sides of a curve where one of its pieces ends and the next begins.
struct CurveJoint {
  double params[2];  // a hair before the knot and behind it
  XYZ pnts[2];

  CurveJoint(GCurve const& curve, double knot);

  bool hasGap() const { return vecDist(pnts[0], pnts[1]) > TessDefaults::VertexEps; }
};
