/*
 * Finds the closest points of two lines or segments. The lines are intersected first without
 * regard to their ends; unless they are parallel, that result is then fitted to the bounds.
 * Parallel ones get a pair chosen by findPairOfParallels, and ERR_PARALLEL remains the result
 * unless that pair is the only nearest one. Points and distance are worked out from the raw
 * parameters at the end.
 */
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/distance/ClosestPoints.h"
#include "curves/distance/LineSegments.h"
#include "curves/projection/LineExtent.h"
#include "pictor/curves/CurveFunctions.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

// Parallel lines are equally far wherever they run side by side: the parameters are then one pair of many. Only segments
// that lie one behind the other have a nearest pair, their facing ends; true for them.
bool findPairOfParallels(GLine const& line1, GLine const& line2, bool withinBounds1, bool withinBounds2, double* param1,
                         double* param2) {
  if (!withinBounds1) {
    *param2 = withinBounds2 ? line2.getEndParam(0) : 0;
    *param1 = getLineParam(line1, line2, *param2);
    return false;
  }
  double const start = line1.getEndParam(0), end = line1.getEndParam(1);
  *param1 = start;
  if (withinBounds2) {
    double const start2 = line2.getEndParam(0), end2 = line2.getEndParam(1);
    // The second segment as seen along the first, each end with its own parameter, so that
    // opposite directions work too. With the first from 0 to 10, a second one reaching from 12 to
    // 15 lies behind: the pair is 10 and the end seen at 12.
    LineExtent const seen(getLineParam(line1, line2, start2), start2, getLineParam(line1, line2, end2), end2);
    bool const isBefore = seen.highest<start + DOUBLE_EPS, isBehind = seen.lowest> end - DOUBLE_EPS;
    if (isBefore || isBehind) {
      *param1 = isBefore ? start : end;
      *param2 = isBefore ? seen.atHighest : seen.atLowest;
      return true;
    }
    // The end of the second segment that lies beside the first one; of two, the farther along it.
    if (seen.highest < end + DOUBLE_EPS || seen.lowest > start - DOUBLE_EPS) {
      // Seen from 4 to 15 against 0 to 10, only the end at 4 lies beside.
      bool const endsBeside = seen.highest < end + DOUBLE_EPS;
      *param1 = endsBeside ? seen.highest : seen.lowest;
      *param2 = endsBeside ? seen.atHighest : seen.atLowest;
      return false;
    }
  }
  *param2 = getLineParam(line2, line1, *param1);
  return false;
}

}

Err closestPointsOnLines(GLine const* line1, GLine const* line2, bool withinBounds1, bool withinBounds2,
                         bool normalized1, bool normalized2, double* param1, double* param2, double* point1,
                         double* point2, double* distance) {
  // Errors other than ERR_PARALLEL return with these zeros in place.
  for (double* const number : {param1, param2, distance})
    if (number) *number = 0;
  for (double* const point : {point1, point2})
    if (point) vecZero(point);
  if (!line1 || !line2 || (withinBounds1 && !line1->isBound()) || (withinBounds2 && !line2->isBound()))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for closestPointsOnLines.");

  double t1, t2;
  Err result = lineXline(line1, line2, &t1, &t2);
  // Not returned at once: the caller still gets the sample pair in the outputs along with the
  // error.
  if (result == ERR_PARALLEL) {
    if (findPairOfParallels(*line1, *line2, withinBounds1, withinBounds2, &t1, &t2)) result = ERR_SUCCESS;
  } else if (result) {
    return result;
  } else if (closestPointsOnNonParallelLines(line1, line2, withinBounds1, withinBounds2, t1, t2, &t1, &t2)) {
    return ERR_FAILURE;
  }

  double pnt1[3], pnt2[3];
  line1->evaluate(false, t1, pnt1);
  line2->evaluate(false, t2, pnt2);
  if (param1) *param1 = normalized1 ? line1->normalizeParam(t1) : t1;
  if (param2) *param2 = normalized2 ? line2->normalizeParam(t2) : t2;
  if (point1) std::copy_n(pnt1, 3, point1);
  if (point2) std::copy_n(pnt2, 3, point2);
  if (distance) *distance = vecDist(pnt1, pnt2);
  return result;
}
