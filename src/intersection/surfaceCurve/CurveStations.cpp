#include "intersection/surfaceCurve/CurveStations.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "SurfaceUtil";

static Err findRange(GCurve const& curve, bool bounded, double* range) {
  double period;
  if (bounded) {
    if (curve.getGeomParamRange(range)) return ERR_FAILURE;
  } else if (curve.isParamCyclic(&period)) {
    range[0] = range[1] = 0;
    if (curve.isBound()) curve.getEndParams(range);
    double const middle = curve.isBound() ? (range[0] + range[1]) / 2 : period / 2;
    range[0] = middle - period / 2;
    range[1] = middle + period / 2;
  } else if (!curve.getNaturalRange(range)) {
    if (!curve.isBound()) return A_FAIL(ERR_FAILURE, 5, "No natural bounds for non-linear curve.");
    curve.getEndParams(range);
  }
  return ERR_SUCCESS;
}

// A chord that cuts a corner says nothing about the curve.
static void addCorners(GCurve const& curve, double const* range, std::vector<double>* params) {
  constexpr double CORNER_STEP = 1e-9;
  if (curve.curveType() != GCT_HERMITE && curve.curveType() != GCT_NURBS) return;
  for (double knot = curve.getNextKnot(range[0]); knot < range[1]; knot = curve.getNextKnot(knot)) {
    XYZ before, after;
    curve.evaluate(false, knot - CORNER_STEP * (range[1] - range[0]), nullptr, before);
    curve.evaluate(false, knot, nullptr, after);
    auto const place = std::lower_bound(params->begin(), params->end(), knot);
    if (*place != knot && vecsAreParallelApprox(before, after) != 1) params->insert(place, knot);
  }
}

Err findCurveStations(GCurve const& curve, bool bounded, CurveStations* stations) {
  double* const range = stations->range;
  if (findRange(curve, bounded, range)) return ERR_FAILURE;
  int count = 0;
  if (curve.getNumTessPnts(TessellationTols(1.0 / 12, 0, TessDefaults::TessAngleTol), &count, range) || count < 2) {
    A_WARN(5, "getNumTessPnts failed in intSurfWithComplexCurve.");
    count = 10;
  }
  for (int i = 0; i < count; ++i) stations->params.push_back(std::lerp(range[0], range[1], double(i) / (count - 1)));
  addCorners(curve, range, &stations->params);
  for (double const param : stations->params) curve.evaluate(false, param, stations->pnts.extend());
  return ERR_SUCCESS;
}
