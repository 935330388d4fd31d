// The crossing of two curves that lies nearest to a point.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/crossings/RefineCurveIntersection.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

bool isSpline(GCurve const& curve) { return curve.curveType() == GCT_HERMITE || curve.curveType() == GCT_NURBS; }

// 0 or 1; -1 when neither end is nearer by the tolerance.
int findNearerEnd(GCurve const& curve, double const* pnt, double tol) {
  double ends[2][3];
  curve.getEnds(ends[0], ends[1]);
  double const difference = vecDist(pnt, ends[0]) - vecDist(pnt, ends[1]);
  return std::abs(difference) < tol ? -1 : difference > 0;
}

// Looks just beyond the ends that are nearer to the point, starting from where the end tangents meet.
bool intersectBeyondEnds(GCurve const* const curves[2], double const* pnt, double maxExtension, double params[2]) {
  double const tol = TessEpsCntrl().getVertexEps();
  int ends[2];
  XYZ endPnts[2];
  double speeds[2];
  GLine tangents[2];
  for (int side = 0; side < 2; ++side) {
    ends[side] = findNearerEnd(*curves[side], pnt, tol);
    if (ends[side] < 0) return false;
    params[side] = curves[side]->getEndParam(ends[side]);
    XYZ deriv;
    curves[side]->evaluate(false, params[side], endPnts[side], deriv);
    speeds[side] = deriv.length();
    if (!(speeds[side] >= DOUBLE_EPS)) return false;
    tangents[side].assign(GLine(false, endPnts[side], deriv));
  }
  XYZ crossing;
  double lengths[2], dist;
  if (lineXline(&tangents[0], &tangents[1], &lengths[0], &lengths[1], &dist, crossing) || dist > tol) return false;
  for (int side = 0; side < 2; ++side) params[side] += lengths[side] / speeds[side];
  if (refineProjectedCurveIntersection(curves[0], curves[1], /*projDir=*/nullptr, &params[0], &params[1])) return false;

  XYZ found[2];
  for (int side = 0; side < 2; ++side) {
    GCurve const& curve = *curves[side];
    double& param = params[side];
    curve.adjustParamForPeriodicities(&param);
    curve.evaluate(false, param, found[side]);
    if (maxExtension > tol && vecDist(crossing, endPnts[side]) > maxExtension) return false;
    bool const isBeyondOtherEnd = ends[side] ? param < curve.getEndParam(0) : param > curve.getEndParam(1);
    if (isBeyondOtherEnd) return false;
  }
  return vecDist(found[0], found[1]) <= tol;
}

}

bool intersectCurvesNearPnt(GCurve const* curve1, GCurve const* curve2, double const* pnt, double* nearestPnt,
                            double* param1, double* param2, bool withinBounds1, bool withinBounds2,
                            IntersectCurvesNearPntOptions const* options) {
  IntersectCurvesNearPntOptions const wanted = options ? *options : IntersectCurvesNearPntOptions();
  Arr<double> params1, params2;
  if (intersectCurves(curve1, curve2, withinBounds1, withinBounds2, /*normalized1=*/false, /*normalized2=*/false,
                      &params1, &params2, nullptr) != CSR_POINTS) {
    bool const mayExtend = wanted.extendAtEnds && !withinBounds1 && !withinBounds2 && curve1 && curve2 &&
                           curve1->isBound() && curve2->isBound() && (isSpline(*curve1) || isSpline(*curve2));
    GCurve const* const curves[2] = {curve1, curve2};
    double params[2];
    if (!mayExtend || !intersectBeyondEnds(curves, pnt, wanted.maxExtension, params)) return false;
    params1.append(params[0]);
    params2.append(params[1]);
  }
  bool const prefersInside = wanted.preferWithinBounds;
  auto const isInside = [&](int i) {
    return (withinBounds1 || curve1->isParamWithin(params1[i])) && (withinBounds2 || curve2->isParamWithin(params2[i]));
  };
  int nearest = -1;
  double leastDist = UNSET_DOUBLE;
  bool nearestIsInside = false;
  XYZ nearestPlace;
  for (int i = 0; i < params1.size(); ++i) {
    XYZ place;
    curve1->evaluate(false, params1[i], place);
    double const dist = vecDist(place, pnt);
    bool const inside = prefersInside && isInside(i);
    if (inside == nearestIsInside ? dist >= leastDist : nearestIsInside) continue;
    nearest = i;
    leastDist = dist;
    nearestIsInside = inside;
    nearestPlace = place;
  }
  if (nearest < 0) return false;
  if (nearestPnt) std::copy_n(&nearestPlace.x, 3, nearestPnt);
  if (param1) *param1 = params1[nearest];
  if (param2) *param2 = params2[nearest];
  return true;
}
