// Cuts stretches off a loop that it runs to and fro.
#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveOverlaps.h"
#include "curves/loops/CurveLoop.h"
#include "curves/loops/TrimCurvesOptions.h"

static char const A_SOURCE[] = "CurveLoop";

namespace {

// The common stretch of two neighbours; false unless there is exactly one.
bool findOverlap(GCurve const& before, GCurve const& after, double tol, Interval* onBefore, Interval* onAfter) {
  Arr<Interval> overlapsBefore, overlapsAfter;
  if (findCurveOverlaps(&before, &after, tol, false, &overlapsBefore, &overlapsAfter)) {
    A_WARN(5, "findCurveOverlaps failed in CurveLoop::removeOverlaps; output may contain overlaps.");
    return false;
  }
  if (overlapsBefore.size() > 1)
    A_WARN(5, "CurveLoop has multiply connected overlaps; these are not currently cleaned up.");
  if (overlapsBefore.size() != 1) return false;
  *onBefore = overlapsBefore[0];
  *onAfter = overlapsAfter[0];
  return true;
}

void cutOverlap(GCurve& before, GCurve& after, Interval const& onBefore, Interval const& onAfter) {
  double const start = before.getEndParam(0), end = after.getEndParam(1);
  if (start - onBefore.m_lo > DOUBLE_EPS) A_WARN(5, "Inverted curve parameters (newPrevCrvParams)");
  if (onAfter.m_hi - end > DOUBLE_EPS) A_WARN(5, "Inverted curve parameters (newCrvParams)");
  before.boundCurve(start, std::max(start, onBefore.m_lo));
  after.boundCurve(onAfter.m_hi, std::max(onAfter.m_hi, end));
}

}

Err CurveLoop::removeOverlaps(TrimCurvesOptions const& options, OwnerArr<GCurve>& removed, bool* leavesShortCurve) {
  *leavesShortCurve = false;
  double const tol = options.m_tessEpsCntrl.getVertexEps();
  // A curve that goes at the seam makes new neighbours there: they get a second sweep.
  bool changedAtSeam = true;
  for (int sweep = 0; sweep < 2 && changedAtSeam; ++sweep) {
    changedAtSeam = false;
    for (int i = 0; i < numCurves() && numCurves() > 1;) {
      bool const isLast = i == numCurves() - 1;
      GCurve *const before = m_curves[i > 0 ? i - 1 : numCurves() - 1].get(), *const after = m_curves[i].get();
      Interval onBefore, onAfter;
      if (before->isDegenerate(DOUBLE_EPS) || after->isDegenerate(DOUBLE_EPS) ||
          !findOverlap(*before, *after, tol, &onBefore, &onAfter)) {
        ++i;
        continue;
      }
      cutOverlap(*before, *after, onBefore, onAfter);

      int next = i + 1;
      for (GCurve const* curve : {before, after}) {
        if (curve->isDegenerate(DOUBLE_EPS)) {
          removed.append(removeCurveFromLoop(curve));
          next = curve == before ? std::max(i - 1, 0) : std::min(next, i);
          changedAtSeam |= isLast;
        } else if (curve->isTooShort()) {
          if (!options.m_allowShortGaps) return ERR_FAILURE;
          *leavesShortCurve = true;
        }
      }
      i = next;
    }
  }
  return ERR_SUCCESS;
}
