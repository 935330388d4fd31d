// Corners and gaps of curves.
#pragma once

#include "basalt/Geometry.h"
#include "basalt/Vectors.h"
#include "pictor/curves/Tolerances.h"

class GCurve;

// The two sides of a curve where one of its pieces ends and the next begins.
struct CurveJoint {
  double params[2];  // a hair before the knot and behind it
  XYZ pnts[2], derivs[2];

  CurveJoint(GCurve const& curve, double knot);

  bool hasGap() const { return vecDist(pnts[0], pnts[1]) > TessDefaults::VertexEps; }
  bool isCorner() const { return vecsAreParallelExact(derivs[0], derivs[1]) != 1; }
};
