#include "curves/crossings/IntersectCurves.h"

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveKind.h"
#include "curves/crossings/CurveIntersectionWorkers.h"
#include "curves/crossings/CurvePair.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

DebugModes::DebugMode const s_suppressCoarseTolerance("SuppressCoarseToleranceForIntersectCurves", 5,
                                                      "Suppress the usage of a coarse tolerance in intersectCurves().");

// A full circle lies within its bounds anyway; other unbound curves have none to ask for.
bool checkBounds(IntersectedCurve& side) {
  if (side.curve->isBound()) return true;
  if (side.curve->isParamCyclic()) side.withinBounds = false;
  return !side.withinBounds && !side.normalized;
}

CompareSetResult dispatch(CurvePair const& pair, bool findLineOverlaps) {
  CurveKind const kind1 = getCurveKind(*pair.first.curve), kind2 = getCurveKind(*pair.second.curve);
  if (kind1 == CurveKind::unsound || kind2 == CurveKind::unsound)
    return A_FAIL(CSR_FAILURE, 5, "Inconsistency between curveType and downcast.");
  if (kind1 == CurveKind::helix) return intersectCylindricalHelixWithCurve(pair);
  if (kind2 == CurveKind::helix) return intersectCylindricalHelixWithCurve(pair.swapped());
  if (kind1 == CurveKind::line && kind2 == CurveKind::line) return intersectTwoLines(pair, findLineOverlaps);
  if (kind1 == CurveKind::arc && kind2 == CurveKind::arc) return intersectTwoArcs(pair);
  auto const isLineOrArc = [](CurveKind kind) { return kind == CurveKind::line || kind == CurveKind::arc; };
  if (kind2 == CurveKind::general && isLineOrArc(kind1)) return intersectLineOrArcWithSpline(pair);
  if (kind1 == CurveKind::general && isLineOrArc(kind2)) return intersectLineOrArcWithSpline(pair.swapped());
  if (kind1 == CurveKind::general || kind2 == CurveKind::general) return intersectComplexCurveWithCurve(pair);
  if (kind1 == CurveKind::line) return intersectLineWithConic(pair);
  if (kind2 == CurveKind::line) return intersectLineWithConic(pair.swapped());
  return intersectArcsOrEllipses(pair);
}

}

CompareSetResult intersectCurves(GCurve const* curve1, GCurve const* curve2, bool withinBounds1, bool withinBounds2,
                                 bool normalized1, bool normalized2, Arr<double>* params1, Arr<double>* params2,
                                 Arr<double[3]>* points, bool findLineOverlaps, CurvePointsMap* pMapForPoints,
                                 bool /*reserved*/, bool dontCacheCurve1,
                                 IntersectCurvesOptionsForDividedSurfaces const* options) {
  TessEpsCntrl const coarse;
  bool const isCoarse = options && options->useCoarseTolerance && !s_suppressCoarseTolerance.isSet();
  CurvePair pair{
      {curve1, withinBounds1, normalized1, params1, dontCacheCurve1 ? nullptr : pMapForPoints},
      {curve2, withinBounds2, normalized2, params2, pMapForPoints},
      points,
      isCoarse ? &coarse : nullptr,
  };
  bool const isSame = curve1 == curve2;
  if (!curve1 || !curve2 || isSame || !checkBounds(pair.first) || !checkBounds(pair.second)) {
    A_WARN(5, "Invalid input for intersectCurves.");
    return curve1 && isSame ? CSR_OVERLAP : CSR_FAILURE;
  }
  pair.clearOutput();
  return dispatch(pair, findLineOverlaps);
}
