#include "curves/crossings/IntersectionPoints.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "pictor/curves/CurveParams.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

double getVertexEps(TessEpsCntrl const* tol) {
  if (!tol) return TessEpsCntrl().getVertexEps();
  return tol->getTripleVertexEps() ? 3 * tol->getVertexEps() : tol->getVertexEps();
}

// A curve that closes has one point at both ends, whether its parameter runs on or not.
bool findPeriod(GCurve const& curve, double eps, double* period) {
  if (curve.isParamCyclic(period)) return true;
  if (!curve.isBound()) return false;
  double ends[2][3];
  curve.getEnds(ends[0], ends[1]);
  *period = curve.getEndParam(1) - curve.getEndParam(0);
  return *period > DOUBLE_EPS && vecDist(ends[0], ends[1]) < eps;
}

// Whether the curve comes to one place twice. Raw parameters.
Err areApartAlongCurve(GCurve const& curve, double a, double b, double eps, bool* areApart) {
  double period;
  if (findPeriod(curve, eps, &period)) {
    if (!(period > DOUBLE_EPS)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid period.");
    b = putInRange(b, a, period);
  }
  if (almostEqual(a, b)) return ERR_SUCCESS;
  double deriv[3];
  curve.evaluate(false, (a + b) / 2, nullptr, deriv);
  if (vecLength(deriv) * std::abs(b - a) > eps) *areApart = true;
  return ERR_SUCCESS;
}

}

Err tessellateCurveAtEqualParams(GCurve const* curve, int n, Arr<double[3]>* points) {
  double range[2];
  bool startOpen, endOpen;
  curve->getEndParams(range, &startOpen, &endOpen);
  if (startOpen || endOpen) return A_FAIL(ERR_FAILURE, 5, "Inappropriate call to getEndParams.");
  Arr<double> params(n);
  for (int k = 0; k < n; ++k) params[k] = std::lerp(range[0], range[1], double(k) / (n - 1));
  evaluatePoints(*curve, params, points);
  return ERR_SUCCESS;
}

Err intersectionPointsAreDuplicates(GCurve const* c1, GCurve const* c2, Arr<double[3]> const* points,
                                    Arr<double> const* params1, Arr<double> const* params2, bool normalized1,
                                    bool normalized2, int i, int j, int* verdict, TessEpsCntrl const* tol) {
  if (verdict) *verdict = 0;
  if (!c1 || !c2 || i < 0 || j < 0 || i == j || !verdict)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectionPointsAreDuplicates.");
  double const eps = getVertexEps(tol);
  if (!(eps > DOUBLE_EPS)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid vertex tolerance.");
  if (vecDist((*points)[i], (*points)[j]) >= eps) return ERR_SUCCESS;

  *verdict = 2;
  struct {
    GCurve const& curve;
    Arr<double> const* params;
    bool normalized;
  } const sides[] = {{*c1, params1, normalized1}, {*c2, params2, normalized2}};
  for (auto const& side : sides) {
    if (!side.params) continue;
    auto const getRaw = [&](int k) {
      return side.normalized ? side.curve.rawParam((*side.params)[k]) : (*side.params)[k];
    };
    bool areApart = false;
    if (Err const err = areApartAlongCurve(side.curve, getRaw(i), getRaw(j), eps, &areApart)) return err;
    if (areApart) *verdict = 1;
  }
  return ERR_SUCCESS;
}

Err intersectionIsANearTangency(GCurve const* c1, GCurve const* c2, Arr<double[3]> const* points,
                                Arr<double> const* params1, Arr<double> const* params2, bool normalized1,
                                bool normalized2, int i, int j, bool* isNearTangency, double* mergedPoint,
                                double* mergedParam1, double* mergedParam2, TessEpsCntrl const* tol) {
  if (isNearTangency) *isNearTangency = false;
  if (mergedPoint) vecZero(mergedPoint);
  for (double* const param : {mergedParam1, mergedParam2})
    if (param) *param = 0;
  if (!c1 || !c2 || i < 0 || j != i + 1 || !isNearTangency)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectionIsANearTangency.");
  double const eps = getVertexEps(tol);
  if (eps >= 1) return ERR_SUCCESS;  // the reach would be less than the tolerance
  if (!(eps > DOUBLE_EPS)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid vertex tolerance.");

  double const dist = vecDist((*points)[i], (*points)[j]);
  if (dist > std::sqrt(eps)) return ERR_SUCCESS;
  if (dist < eps) {
    int verdict;
    if (intersectionPointsAreDuplicates(c1, c2, points, params1, params2, normalized1, normalized2, i, j, &verdict,
                                        tol))
      return ERR_FAILURE;
    if (verdict == 1) return ERR_SUCCESS;
    return A_FAIL(ERR_FAILURE, 5, "intersectionIsANearTangency called with duplicate intersection points.");
  }

  XYZ const middle = (XYZ((*points)[i]) + XYZ((*points)[j])) * 0.5;
  double param1, param2, dist1, dist2;
  if (c1->projectPoint(middle, nullptr, &param1, normalized1, &dist1) ||
      c2->projectPoint(middle, nullptr, &param2, normalized2, &dist2))
    return ERR_FAILURE;
  if (!(dist1 < eps && dist2 < eps)) return ERR_SUCCESS;
  *isNearTangency = true;
  if (mergedPoint) std::copy_n(&middle.x, 3, mergedPoint);
  if (mergedParam1) *mergedParam1 = param1;
  if (mergedParam2) *mergedParam2 = param2;
  return ERR_SUCCESS;
}

bool curvesStayTogether(GCurve const& c1, GCurve const& c2, double const from[2], double const to[2], double tol) {
  GCurve const* const curves[2] = {&c1, &c2};
  XYZ pnts[2];
  c1.evaluate(false, from[0], pnts[0]);
  c1.evaluate(false, to[0], pnts[1]);
  double const dist = vecDist(pnts[0], pnts[1]);
  for (int side = 0; side < 2; ++side) {
    double period, end = to[side], deriv[3];
    if (findPeriod(*curves[side], tol, &period)) end = putInRange(end, from[side], period);
    curves[side]->evaluate(false, (from[side] + end) / 2, nullptr, deriv);
    if (std::abs(end - from[side]) * vecLength(deriv) > 2 * (dist + tol)) return false;  // the curve comes here twice
    if (side == 1) continue;
    constexpr int NUM_STEPS = 4;
    for (int i = 1; i < NUM_STEPS; ++i) {
      double pnt[3], gap = UNSET_DOUBLE;
      c1.evaluate(false, std::lerp(from[0], end, double(i) / NUM_STEPS), pnt);
      (void)c2.projectPoint(pnt, nullptr, nullptr, /*normalized=*/false, &gap);
      if (!(gap <= tol)) return false;
    }
  }
  return true;
}
