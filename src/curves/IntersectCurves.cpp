#include "curves/IntersectCurves.h"

#include "basalt/Debug.h"
#include "basalt/Reports.h"
#include "curves/CurveIntersectionWorkers.h"
#include "curves/CurvePair.h"
#include "pictor/curves/GArc.h"
#include "pictor/curves/GCylindricalHelix.h"
#include "pictor/curves/GEllipse.h"
#include "pictor/curves/GLine.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

DebugModes::DebugMode const s_suppressCoarseTolerance("SuppressCoarseToleranceForIntersectCurves", 5,
                                                      "Suppress the usage of a coarse tolerance in intersectCurves().");

enum class Kind { line, arc, ellipse, helix, general, unsound };

Kind getKind(GCurve const& curve) {
  auto const checked = [&curve](ARuntimeClass const* runtimeClass, Kind kind) {
    return curve.isKindOf(runtimeClass) ? kind : Kind::unsound;
  };
  switch (curve.curveType()) {
    case 1:
      return checked(GLine::s_GetARunTimeClass(), Kind::line);
    case 2:
      return checked(GArc::s_GetARunTimeClass(), Kind::arc);
    case 3:
      return checked(GEllipse::s_GetARunTimeClass(), Kind::ellipse);
    case 6:
      return checked(GCylindricalHelix::s_GetARunTimeClass(), Kind::helix);
    default:
      return Kind::general;
  }
}

// A full circle lies within its bounds anyway; other unbound curves have none to ask for.
bool checkBounds(IntersectedCurve& side) {
  if (side.curve->isBound()) return true;
  if (side.curve->isParamCyclic()) side.withinBounds = false;
  return !side.withinBounds && !side.normalized;
}

CompareSetResult dispatch(CurvePair const& pair, bool findLineOverlaps) {
  Kind const kind1 = getKind(*pair.first.curve), kind2 = getKind(*pair.second.curve);
  if (kind1 == Kind::unsound || kind2 == Kind::unsound) {
    A_WARN(5, "Inconsistency between curveType and downcast.");
    return CSR_FAILURE;
  }
  if (kind1 == Kind::helix) return intersectCylindricalHelixWithCurve(pair);
  if (kind2 == Kind::helix) return intersectCylindricalHelixWithCurve(pair.swapped());
  if (kind1 == Kind::line && kind2 == Kind::line) return intersectTwoLines(pair, findLineOverlaps);
  if (kind1 == Kind::arc && kind2 == Kind::arc) return intersectTwoArcs(pair);
  if (kind1 == Kind::general || kind2 == Kind::general) {
    if (kind1 == Kind::line || kind1 == Kind::arc) return intersectLineOrArcWithSpline(pair);
    if (kind2 == Kind::line || kind2 == Kind::arc) return intersectLineOrArcWithSpline(pair.swapped());
    return intersectComplexCurveWithCurve(pair);
  }
  if (kind1 == Kind::line) return intersectLineWithConic(pair);
  if (kind2 == Kind::line) return intersectLineWithConic(pair.swapped());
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
