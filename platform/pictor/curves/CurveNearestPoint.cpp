// The nearest points of any curve.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/NearestPlace.h"

void GCurve::writeFoot(double const* pnt, double rawParam, double* foot, double* t, bool normalized, double* dist,
                       bool* inside) const {
  double place[3];
  evaluate(false, rawParam, place);
  if (dist) *dist = vecDist(pnt, place);
  if (foot) std::copy_n(place, 3, foot);
  if (t) *t = normalized ? normalizeParam(rawParam) : rawParam;
  if (inside) *inside = isParamWithin(rawParam);
}

void GCurve::searchNearestPlace(double t0, double t1, NearestPlace* nearest) const { nearest->searchWithin(t0, t1); }

Err GCurve::projectPoint(double const* pnt, double* foot, double* t, bool normalized, double* dist, bool* inside,
                         bool extended) const {
  double range[2];
  if (!pnt || !XYZ(pnt).isFinite()) return ERR_BAD_ARGUMENTS;
  if (getGeomParamRange(range)) return ERR_FAILURE;
  NearestPlace nearest(*this, pnt);
  searchNearestPlace(range[0], range[1], &nearest);
  bool const equallyFar = nearest.equallyFar;
  if (extended && !equallyFar && (nearest.param == range[0] || nearest.param == range[1])) {
    double const length = range[1] - range[0];
    nearest.searchBeyond(range[0] - length, range[0]);
    nearest.searchBeyond(range[1], range[1] + length);
  }
  writeFoot(pnt, nearest.param, foot, t, normalized, dist, inside);
  return equallyFar ? ERR_SINGULAR : ERR_SUCCESS;
}

Err GCurve::invertPoint(double const* pnt, double* t, double* dist) const {
  if (!t) return ERR_BAD_ARGUMENTS;
  double param, length;
  bool inside;
  Err const err = projectPoint(pnt, nullptr, &param, false, &length, &inside);
  if (err && err != ERR_SINGULAR) return err;
  if (!inside) {
    // The foot on the carrier lies outside the bounds. Lines and arcs are then nearest at an end.
    double range[2];
    getEndParams(range);
    if (curveType() == 1 || curveType() == 2) {
      XYZ ends[2];
      getEnds(ends[0], ends[1]);
      int const nearer = vecDistSqr(ends[1], pnt) < vecDistSqr(ends[0], pnt);
      param = range[nearer];
      length = vecDist(ends[nearer], pnt);
    } else {
      NearestPlace nearest(*this, pnt);
      searchNearestPlace(range[0], range[1], &nearest);
      param = nearest.param;
      length = nearest.dist;
    }
  }
  *t = param;
  if (dist) *dist = length;
  return ERR_SUCCESS;
}

Err GCurve::projectPointAlongDir(double const* pnt, double const* dir, double* t, bool normalized) const {
  double unitDir[3];
  if (!pnt || !dir || !t || !XYZ(pnt).isFinite() || vecUnit(dir, unitDir)) return ERR_BAD_ARGUMENTS;
  double param;
  if (curveType() == 1 && !m_bound) {
    // The one minimum: with w the way from the point to the curve across dir, w grows linearly.
    double place[3], deriv[3], way[3];
    evaluate(false, 0, place, deriv);
    vecSub(place, pnt, way);
    vecLinCom(1, deriv, -vecDot(deriv, unitDir), unitDir, deriv);
    double const speedSqr = vecDot(deriv, deriv);
    if (speedSqr <= DOUBLE_EPS * DOUBLE_EPS) return ERR_FAILURE;
    param = -vecDot(way, deriv) / speedSqr;
  } else {
    double range[2];
    if (getGeomParamRange(range)) return ERR_FAILURE;
    NearestPlace nearest(*this, pnt, unitDir);
    searchNearestPlace(range[0], range[1], &nearest);
    if (nearest.equallyFar) return ERR_FAILURE;
    param = nearest.param;
  }
  *t = normalized ? normalizeParam(param) : param;
  return ERR_SUCCESS;
}
