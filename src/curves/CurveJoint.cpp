#include "curves/CurveJoint.h"

#include <algorithm>
#include <cmath>

#include "pictor/curves/GCurve.h"

CurveJoint::CurveJoint(GCurve const& curve, double knot) {
  // Where a periodic curve goes round again, rounding shifts its knots.
  double range[2], greatest = std::abs(knot);
  if (curve.getNaturalRange(range)) greatest = std::max({greatest, std::abs(range[0]), std::abs(range[1])});
  double const hair = 1e-15 * greatest;
  for (int side = 0; side < 2; ++side) {
    params[side] = side ? knot + hair : knot - hair;
    curve.evaluate(false, params[side], pnts[side], derivs[side]);
  }
}
