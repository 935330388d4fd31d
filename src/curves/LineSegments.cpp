#include "curves/LineSegments.h"

#include "basalt/Reports.h"
#include "basalt/Vectors.h"
#include "pictor/curves/GLine.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

double getNearestInBounds(GLine const& line, double t) {
  if (line.isParamWithin(t)) return t;
  return line.getEndParam(t < line.getEndParam(0) ? 0 : 1);
}

}

Err closestPointsOnNonParallelLines(GLine const* line1, GLine const* line2, bool bounded1, bool bounded2, double t1,
                                    double t2, double* u1, double* u2, double* dist) {
  if (!line1 || !line2 || !u1 || !u2 || (bounded1 && !line1->isBound()) || (bounded2 && !line2->isBound())) {
    A_WARN(5, "Invalid input for closestPointsOnNonParallelLines.");
    return ERR_BAD_ARGUMENTS;
  }
  // One of the nearest points is at the end that its line's free answer lies beyond, and the other one is nearest to it.
  GLine const* const lines[2] = {line1, line2};
  bool const bounded[2] = {bounded1, bounded2};
  double const free[2] = {t1, t2};
  double least = UNSET_DOUBLE;
  for (int side = 0; side < 2; ++side) {
    int const other = 1 - side;
    double params[2], pnts[2][3];
    params[side] = bounded[side] ? getNearestInBounds(*lines[side], free[side]) : free[side];
    lines[side]->evaluate(false, params[side], pnts[side]);
    lines[other]->projectPoint(pnts[side], nullptr, &params[other]);
    if (bounded[other]) params[other] = getNearestInBounds(*lines[other], params[other]);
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
