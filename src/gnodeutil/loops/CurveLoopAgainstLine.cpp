/*
 * Finds where a line, taken as endless, meets the curves of one or more loops and how far along
 * the line those places spread. The function for several loops calls the one for a single loop and
 * merges the ranges. Without a range to fill, both stop at the first contact.
 */
#include "gnodeutil/loops/CurveLoopAgainstLine.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "MockUtils";

using Range = std::pair<double, double>;

// Inverted, so that the first widen() replaces both ends: adding 3 gives (3, 3).
static Range const EMPTY_RANGE(5e29, -5e29);

static void widen(Range& range, double from, double to) {
  range.first = std::min(range.first, from);
  range.second = std::max(range.second, to);
}

Err mockIntersectCurveLoopAndRayInPlane(CurveLoop const* loop, GLine const* line, bool& intersects, Range* range) {
  if (!loop || !line) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  intersects = false;
  if (range) *range = EMPTY_RANGE;

  Arr<double> params;
  for (Owner<GCurve> const& curve : loop->getCurves()) {
    if (!curve) return A_FAIL(ERR_FAILURE, 8, "Loop is missing a curve - failing");
    params.clear();
    // The curve keeps its ends while the line has none. Only the line's parameters are requested,
    // as the range is measured along it.
    CompareSetResult const result =
        intersectCurves(curve.get(), line, /*withinBounds1=*/true, /*withinBounds2=*/false, /*normalized1=*/false,
                        /*normalized2=*/false, /*params1=*/nullptr, &params, /*points=*/nullptr);
    if (result == CSR_FAILURE) return A_FAIL(ERR_FAILURE, 8, "Utility failure - failing as well");
    if (result == CSR_DISJOINT) continue;
    // Contact without a parameter would leave the range unable to show it, so this is a failure
    // even when no range is wanted.
    if (params.empty()) return A_FAIL(ERR_FAILURE, 8, "I still cannot figure retirn values of this function");
    intersects = true;
    if (!range) return ERR_SUCCESS;
    // Only the extremes survive: hits at 7, 2 and 4 give (2, 7).
    for (double const t : params) widen(*range, t, t);
  }
  return ERR_SUCCESS;
}

Err mockIntersectCurveLoopsAndRayInPlane(OwnerArr<CurveLoop> const& loops, GLine const* line, bool& intersects,
                                         Range* range) {
  if (loops.empty()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  intersects = false;
  if (range) *range = EMPTY_RANGE;
  for (int i = loops.size() - 1; i >= 0; --i) {
    bool found = false;
    // Needs no start value, as the callee resets it before looking at any curve.
    Range ofLoop;
    if (Err const err = mockIntersectCurveLoopAndRayInPlane(loops[i], line, found, range ? &ofLoop : nullptr))
      return err;
    if (!found) continue;
    intersects = true;
    if (!range) return ERR_SUCCESS;
    // Gaps between loops are lost: (2, 5) and (8, 9) together give (2, 9).
    widen(*range, ofLoop.first, ofLoop.second);
  }
  return ERR_SUCCESS;
}
