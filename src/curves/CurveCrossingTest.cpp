#include "curves/CurveCrossingTest.h"

#include "curves/CurveLoop.h"
#include "curves/IntersectCurves.h"
#include "pictor/curves/Tolerances.h"

static bool isOnCurve(GCurve const& curve, double param) {
  curve.adjustParamForPeriodicities(&param);
  return param > curve.getEndParam(0) - DOUBLE_EPS && param < curve.getEndParam(1) + DOUBLE_EPS;
}

bool curvesCrossNearStart(GCurve const& a, GCurve const& b, bool preferWithinBounds) {
  XYZ start, crossing;
  a.getEnd(0, start);
  double paramA = 0.5, paramB = 0.5;
  IntersectCurvesNearPntOptions options;
  options.preferWithinBounds = preferWithinBounds;
  return intersectCurvesNearPnt(&a, &b, start, crossing, &paramA, &paramB, false, false, &options) &&
         isOnCurve(a, paramA) && isOnCurve(b, paramB);
}

bool CurveLoop::checkNotNbrsIntersect(bool allPairs) const {
  int const count = numCurves();
  // Curves farther apart than this don't meet under any tolerance set.
  double const reach = 3 * getGapTol();
  double const lowest[3] = {-UNSET_DOUBLE, -UNSET_DOUBLE, -UNSET_DOUBLE};
  double const highest[3] = {UNSET_DOUBLE, UNSET_DOUBLE, UNSET_DOUBLE};
  Arr<Outline> boxes(count);
  for (int i = 0; i < count; ++i)
    if (!m_curves[i] || !m_curves[i]->getBoundingBoxDirectly(&boxes[i])) boxes[i] = Outline(lowest, highest);

  for (int i = 0; i < count - 2; ++i) {
    int const end = allPairs ? count : i + 3;
    for (int j = i + 2; j < end; ++j) {
      bool const neighboursAcrossClosure = i == 0 && j == count - 1;
      if (neighboursAcrossClosure || !m_curves[i] || !m_curves[j] || !boxes[i].intersects(boxes[j], reach)) continue;
      if (curvesCrossNearStart(*m_curves[i], *m_curves[j], true)) return true;
    }
  }
  return false;
}
