/*
 * Turns control curves into profile curves: an arc or ellipse if the accessor recognises one,
 * otherwise the NURBS curve itself. The conic's data travel in a ConicData from
 * isCircularOrElliptical to createArcOrEllipse. Separately, a cubic NURBS curve can be exchanged
 * for a Hermite spline once samples agree, and a trim range can be compared with a curve's own
 * range.
 */
#include "surfaces/nurbs/ControlCurveConversion.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

static char const A_SOURCE[] = "NurbsSurfaceSimplification";

// Each value is compared with the last one kept, not with its neighbour: of 0, 0.6 and 1.2 times
// DOUBLE_EPS only the middle one goes. The values must ascend, since a step down gives a negative
// difference and counts as a duplicate.
void NurbsSurfaceSimplificationUtils::removeDuplicates(Arr<double>& values) {
  auto const end =
      std::unique(values.begin(), values.end(), [](double first, double x) { return x - first <= DOUBLE_EPS; });
  values.resize(int(end - values.begin()));
}

bool isCircularOrElliptical(NurbsCurveDataAccessor const& accessor, ConicData* conic) {
  return accessor.isCircularOrElliptical(conic->centre, conic->normal, conic->radiusVec, &conic->ratio, conic->ends);
}

Owner<GCurve> createArcOrEllipse(ConicData const& conic) {
  if (conic.ratio <= DOUBLE_EPS) return A_FAIL(nullptr, 8, "Invalid radiusRatio in createArcOrEllipse");
  XYZ x = conic.radiusVec, y;
  if (!almostEqual(conic.ratio, 1.0)) {
    // The cross product turns x counter-clockwise about the normal: normal (0, 0, 1), x (4, 0, 0)
    // and ratio 0.5 give a second radius of (0, 2, 0).
    vecCross(conic.normal, x, y);
    return Owner<GCurve>(new GEllipse(conic.centre, x, y * conic.ratio, conic.ends));
  }
  // The arc takes unit axes and a separate radius. Since x is normalized in place here, the radius
  // is read from conic.radiusVec below.
  if (x.unit() || vecCrossUnit(conic.normal, x, y))
    return A_FAIL(nullptr, 8, "Invalid radiusVec or normal in createArcOrEllipse");
  return Owner<GCurve>(new GArc(conic.centre, conic.radiusVec.length(), x, y, conic.ends));
}

Owner<GNurbSpline> constructBoundCurve(NurbsCurveDataAccessor const& accessor) {
  Owner<GNurbSpline> curve = accessor.constructCurve();
  double range[2];
  if (curve && !curve->getDefinitionBounds(range)) curve->boundCurve(range);
  return curve;
}

// isConic tells what was recognised, not that a curve came out: if createArcOrEllipse rejects the
// data, the result is empty and the spline isn't tried instead.
Owner<GCurve> computeCurveForNurbsSurfaceSimplification(NurbsCurveDataAccessor const& accessor, bool* isConic) {
  ConicData conic;
  *isConic = isCircularOrElliptical(accessor, &conic);
  if (*isConic) return createArcOrEllipse(conic);
  return constructBoundCurve(accessor);
}

namespace {

// Half-way between the parameters.
Arr<double> getMidpoints(Arr<double> const& params) {
  Arr<double> midpoints;
  for (int i = 1; i < params.size(); ++i) midpoints.append((params[i - 1] + params[i]) / 2);
  return midpoints;
}

// Compares only at the given parameters, and an empty list passes.
bool isWithin(double tol, GCurve const& a, GCurve const& b, Arr<double> const& params) {
  return std::all_of(params.begin(), params.end(), [&](double t) {
    double p[3], q[3];
    a.evaluate(false, t, p);
    b.evaluate(false, t, q);
    return vecDist(p, q) < tol;
  });
}

}

bool replaceCubicSplineByHermiteSpline(Owner<GCurve>& curve, SplineContinuityToleranceInfo const& tols) {
  constexpr int MAX_PASSES = 5;
  if (!curve || curve->curveType() != GCT_NURBS) return false;
  auto const& spline = static_cast<GNurbSpline const&>(*curve);
  double range[2];
  if (spline.isRational() || spline.getDegree() != 3 || spline.getDefinitionBounds(range)) return false;
  Arr<ContinuityInfo> breaks;
  int continuity = 2;
  // Breaks in higher derivatives alone don't prevent the replacement.
  if (!spline.findC2Discontinuities(&breaks, &continuity, range, &tols) && !breaks.empty() && continuity <= 0)
    return false;

  Arr<double> params;
  for (double const knot : spline.getSpanKnots()) params.append(knot);
  NurbsSurfaceSimplificationUtils::removeDuplicates(params);
  double tangents[2][3];
  spline.evaluate(false, params.front(), nullptr, tangents[0]);
  spline.evaluate(false, params.back(), nullptr, tangents[1]);
  // Each pass halves the intervals, so a single span is tried with 1, 2, 4, 8 and at last 16 of
  // them.
  for (int pass = 0; pass < MAX_PASSES; ++pass) {
    Arr<double[3]> pnts;
    for (double const t : params) spline.evaluate(false, t, pnts.extend());
    bool const isFirst = pass == 0;
    Owner<GHermiteSpline> hermite(new GHermiteSpline(pnts, isFirst ? tangents[0] : nullptr,
                                                     isFirst ? tangents[1] : nullptr, /*periodic=*/false, &params));
    Arr<double> const midpoints = getMidpoints(params);
    if (hermite->isConstructed() && isWithin(tols.getTol(), spline, *hermite, midpoints)) {
      hermite->boundCurve(range);
      // This releases the curve that spline refers to, so spline must not be used afterwards.
      curve = std::move(hermite);
      return true;
    }
    // The places just tested become nodes, so the next pass measures at new ones.
    params.appendAll(midpoints);
    std::sort(params.begin(), params.end());
  }
  return false;
}

bool trimRangeShortensCurve(GCurve const& curve, double const* range, bool normalized) {
  double start = range[0], end = range[1], own[2];
  if (normalized) {
    if (!curve.isBound()) return false;
    // Normalized values must be converted before the comparison, because the curve's own range is
    // in raw parameters.
    start = curve.rawParam(start);
    end = curve.rawParam(end);
  }
  if (curve.getGeomParamRange(own)) return false;
  // For a curve from 0 to 10, the range 2 to 10 gives true, but -1 to 12 gives false, as reaching
  // past an end takes nothing off.
  return (start > own[0] && !almostEqual(start, own[0])) || (end < own[1] && !almostEqual(end, own[1]));
}
