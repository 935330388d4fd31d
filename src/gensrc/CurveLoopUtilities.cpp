#include "curves/loops/CurveLoopUtilities.h"

#include "gensrc/PublicCall.h"

// Plain functions: what their implementations throw reaches the caller as it is.

Err CurveLoopUtilities::computeAreaOfCurveLoops(OwnerArr<CurveLoop> const& loops, Plane const& plane, double* area) {
  PublicCall const call;
  call.checkNotNull(area, "area");
  *area = 0;
  return computeAreaOfCurveLoops_(loops, plane, area);
}

Err CurveLoopUtilities::computeAreaOfCurveLoops(OwnerArr<CurveLoop> const& loops, double* area) {
  PublicCall const call;
  call.checkNotNull(area, "area");
  *area = 0;
  return computeAreaOfCurveLoops_(loops, area);
}

Err CurveLoopUtilities::computeCurveLoopPositionWithBoundaryCurveLoop(CurveLoop const& loop, CurveLoop const& boundary,
                                                                      XYZ direction,
                                                                      CompareWithBoundaryResult* loopPosition) {
  PublicCall const call;
  call.checkNotNull(loopPosition, "loopPosition");
  *loopPosition = CWB_NOT_DETERMINED;
  return computeCurveLoopPositionWithBoundaryCurveLoop_(loop, boundary, direction, loopPosition);
}

bool CurveLoopUtilities::curveLoopsAreEqual(CurveLoop const* curveLoop1, CurveLoop const* curveLoop2) {
  PublicCall const call;
  call.checkNotNull(curveLoop1, "curveLoop1");
  call.checkNotNull(curveLoop2, "curveLoop2");
  return curveLoopsAreEqual_(curveLoop1, curveLoop2);
}

bool CurveLoopUtilities::curveLoopArrsAreEqual(OwnerArr<CurveLoop> const& loops1, OwnerArr<CurveLoop> const& loops2) {
  return curveLoopArrsAreEqual_(loops1, loops2);
}

Err CurveLoopUtilities::mergeCurveLoopsInPlace(CurveLoop* from, CurveLoop* to, bool fromFirst) {
  PublicCall const call;
  call.checkNotNull(from, "from");
  call.checkNotNull(to, "to");
  return mergeCurveLoopsInPlace_(from, to, fromFirst);
}
