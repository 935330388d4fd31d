/*
 * Tests pairs of curves for a crossing near the start of one of them, and uses this to look for
 * loop curves that meet although they are not neighbours. Boxes rule out distant pairs before the
 * costlier search for a crossing.
 */
#include "curves/crossings/CurveCrossingTest.h"

#include "curves/crossings/IntersectCurves.h"
#include "curves/loops/CurveLoop.h"

static bool isOnCurve(GCurve const& curve, double param) {
  curve.adjustParamForPeriodicities(&param);
  return param > curve.getEndParam(0) - DOUBLE_EPS && param < curve.getEndParam(1) + DOUBLE_EPS;
}

bool curvesCrossNearStart(GCurve const& a, GCurve const& b, bool preferWithinBounds) {
  XYZ start;
  a.getEnd(0, start);
  double paramA, paramB;
  IntersectCurvesNearPntOptions options;
  options.preferWithinBounds = preferWithinBounds;
  return intersectCurvesNearPnt(&a, &b, start, nullptr, &paramA, &paramB, /*withinBounds1=*/false,
                                /*withinBounds2=*/false, &options) &&
         isOnCurve(a, paramA) && isOnCurve(b, paramB);
}

Arr<Outline> getMeetingBoxes(CurveLoop const& loop) {
  double const lowest[3] = {-UNSET_DOUBLE, -UNSET_DOUBLE, -UNSET_DOUBLE};
  double const highest[3] = {UNSET_DOUBLE, UNSET_DOUBLE, UNSET_DOUBLE};
  double const widestTol = 3 * CurveLoop::getGapTol();
  Arr<Outline> boxes;
  boxes.reserve(loop.numCurves());
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    Outline& box = boxes.extend();
    // A missing curve or a failed box gets one that covers everything, so that no pair is ruled
    // out for want of a box.
    if (!curve || !curve->getBoundingBoxDirectly(&box)) box = Outline(lowest, highest);
    box.addMargin(widestTol);
  }
  return boxes;
}

bool CurveLoop::checkNotNbrsIntersect(bool allPairs) const {
  int const count = numCurves();
  Arr<Outline> const boxes = getMeetingBoxes(*this);
  for (int i = 0; i < count - 2; ++i) {
    // True means that a crossing was found. With five curves all pairs are 0-2, 0-3, 1-3, 1-4 and
    // 2-4, else just 0-2, 1-3 and 2-4. The pair 0-4 closes the loop and is skipped.
    int const end = allPairs ? count : i + 3;
    for (int j = i + 2; j < end; ++j) {
      bool const areNeighbours = i == 0 && j == count - 1;
      if (areNeighbours || !boxes[i].intersects(boxes[j]) || !m_curves[i] || !m_curves[j]) continue;
      if (curvesCrossNearStart(*m_curves[i], *m_curves[j], true)) return true;
    }
  }
  return false;
}
