/*
 * Makes, checks and evaluates lists of raw curve parameters, where the points of a list are added
 * behind those already present, and compares the bounds of two curves.
 */
#include "pictor/curves/CurveParams.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/splines/GNurbSpline.h"

// An empty list passes.
bool areAscending(Arr<double> const& params) {
  for (int i = 0; i < params.size(); ++i)
    if (!std::isfinite(params[i]) || (i > 0 && !(params[i - 1] < params[i]))) return false;
  return true;
}

Arr<double> getParamsByPiece(GCurve const& curve, double t0, double t1, int stepsPerPiece) {
  // A trace between an end and a knot is no piece: an angle may have more digits than the quarter turn beside it.
  double const trace = DOUBLE_EPS * (t1 - t0);
  Arr<double> params;
  for (double start = t0, end; start < t1; start = end) {
    end = curve.getNextKnot(std::max(start, t0 + trace));
    // Also ends the last piece where the curve has no further knot.
    if (!(end < t1 - trace)) end = t1;
    // The end of a piece is left out, as the next one starts with it, and t1 is added last. An arc
    // from 0 to PI with 2 steps gives 0, PI/4, PI/2, 3 PI/4 and PI.
    for (int i = 0; i < stepsPerPiece; ++i) params.append(std::lerp(start, end, double(i) / stepsPerPiece));
  }
  params.append(t1);
  return params;
}

void evaluatePoints(GCurve const& curve, Arr<double> const& params, Arr<double[3]>* pnts) {
  int const first = pnts->size();
  pnts->resize(first + params.size());
  double(*const added)[3] = pnts->data() + first;
  if (curve.curveType() == GCT_NURBS)
    return static_cast<GNurbSpline const&>(curve).evaluatePoints(params.data(), params.size(), added);
  for (int i = 0; i < params.size(); ++i) curve.evaluate(false, params[i], added[i]);
}

bool haveSameBounds(GCurve const& c1, GCurve const& c2) {
  return almostEqual(c1.getEndParam(0), c2.getEndParam(0)) && almostEqual(c1.getEndParam(1), c2.getEndParam(1));
}
