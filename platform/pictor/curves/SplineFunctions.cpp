/*
 * Turns a spline into a line between its ends if samples of each knot span stay within the
 * tolerance of that line and advance along it. The line is written only after every sample has
 * passed.
 */
#include "pictor/curves/SplineFunctions.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/GLine.h"

bool convertSplineToLine(GCurve const* spline, GLine* line, double tol) {
  constexpr int stepsPerSpan = 8;
  double range[2], start[3], end[3], dir[3];
  if (!spline || !line || spline->getGeomParamRange(range)) return false;
  spline->evaluate(false, range[0], start);
  spline->evaluate(false, range[1], end);
  vecSub(end, start, dir);
  if (vecUnit(dir)) return false;

  double reached = 0;
  for (double t0 = range[0], t1; t0 < range[1]; t0 = t1) {
    t1 = std::min(spline->getNextKnot(t0), range[1]);
    for (int i = 1; i <= stepsPerSpan; ++i) {
      double pnt[3], offset[3];
      spline->evaluate(false, std::lerp(t0, t1, double(i) / stepsPerSpan), pnt);
      vecSub(pnt, start, offset);
      double const along = vecDot(offset, dir);
      // Being near isn't enough: a spline that doubles back on itself stays near the line, but its
      // progress drops below what was reached.
      if (along < reached - DOUBLE_EPS || linePntDist(pnt, start, dir) > tol) return false;
      reached = along;
    }
  }
  return line->setEnds(start, end) == ERR_SUCCESS;
}
