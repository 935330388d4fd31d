#include "curves/loops/CornerExtension.h"

#include "basalt/Vectors.h"
#include "curves/CurveKind.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/loops/CurveLoop.h"

static bool startsAhead(GCurve const& after, GCurve const& before) {
  XYZ end, start, tangent;
  before.evaluate(true, 1, end, nullptr, nullptr, tangent);
  after.getEnd(0, start);
  return vecDot(start - end, tangent) > CurveLoop::getGapTol();
}

void extendToCorner(GCurve& before, GCurve& after) {
  bool const hasSpline = getCurveKind(before) == CurveKind::general || getCurveKind(after) == CurveKind::general;
  if (!hasSpline || !startsAhead(after, before)) return;

  // The tips alone: the curves may also cross far from the corner.
  constexpr double TIP = 1.0 / 16;
  Owner<GCurve> const tipBefore = before.copy(), tipAfter = after.copy();
  tipBefore->boundCurve(before.rawParam(1 - TIP), before.getEndParam(1));
  tipAfter->boundCurve(after.getEndParam(0), after.rawParam(TIP));
  IntersectCurvesNearPntOptions options;
  options.extendAtEnds = true;
  XYZ start;
  after.getEnd(0, start);
  double paramBefore, paramAfter;
  if (!intersectCurvesNearPnt(tipBefore.get(), tipAfter.get(), start, nullptr, &paramBefore, &paramAfter,
                              /*withinBounds1=*/false, /*withinBounds2=*/false, &options))
    return;
  before.adjustParamForPeriodicities(&paramBefore);
  after.adjustParamForPeriodicities(&paramAfter);
  if (paramBefore < before.getEndParam(1) || paramAfter > after.getEndParam(0)) return;
  before.setEndParam(1, paramBefore);
  after.setEndParam(0, paramAfter);
}
