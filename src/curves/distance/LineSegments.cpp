#include "curves/distance/LineSegments.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

double findClosestParamInLineBounds(GLine const& line, double t) {
  if (line.isParamWithin(t)) return t;
  return line.getEndParam(t < line.getEndParam(0) ? 0 : 1);
}

}

Err closestPointsOnNonParallelLines(GLine const* line1, GLine const* line2, bool bounded1, bool bounded2, double t1,
                                    double t2, double* u1, double* u2, double* dist) {
  if (!line1 || !line2 || !u1 || !u2 || (bounded1 && !line1->isBound()) || (bounded2 && !line2->isBound()))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for closestPointsOnNonParallelLines.");
  // One of the nearest points is at the end that its line's free answer lies beyond, and the other one is nearest to it.
  GLine const* const lines[2] = {line1, line2};
  bool const bounded[2] = {bounded1, bounded2};
  double const free[2] = {t1, t2};
  double least = UNSET_DOUBLE;
  for (int side = 0; side < 2; ++side) {
    int const other = 1 - side;
    double params[2], pnts[2][3];
    params[side] = bounded[side] ? findClosestParamInLineBounds(*lines[side], free[side]) : free[side];
    lines[side]->evaluate(false, params[side], pnts[side]);
    (void)lines[other]->projectPoint(pnts[side], nullptr, &params[other]);
    if (bounded[other]) params[other] = findClosestParamInLineBounds(*lines[other], params[other]);
    lines[other]->evaluate(false, params[other], pnts[other]);
    double const between = vecDist(pnts[0], pnts[1]);
    if (between >= least) continue;
    least = between;
    *u1 = params[0];
    *u2 = params[1];
  }
  if (dist) *dist = least;
  return ERR_SUCCESS;
}

double findNearestOnSegments(double const* a0, double const* a1, double const* b0, double const* b1,
                             double fractions[2]) {
  XYZ const a = XYZ(a1) - XYZ(a0), b = XYZ(b1) - XYZ(b0), between = XYZ(a0) - XYZ(b0);
  double const aa = vecDot(a, a), ab = vecDot(a, b), bb = vecDot(b, b);
  double const aToB = vecDot(a, between), bToA = vecDot(b, between);
  auto const divide = [](double x, double lengthSqr) {
    return lengthSqr > 0 ? std::clamp(x / lengthSqr, 0.0, 1.0) : 0;
  };

  double const sineSqr = aa * bb - ab * ab;
  bool const isParallel = sineSqr <= EXACT_DIRECTION_TOL * aa * bb;
  double onA = isParallel ? 0 : std::clamp((ab * bToA - bb * aToB) / sineSqr, 0.0, 1.0);
  double const onB = divide(ab * onA + bToA, bb);
  onA = divide(ab * onB - aToB, aa);
  fractions[0] = onA;
  fractions[1] = onB;
  return (between + a * onA - b * onB).length();
}
