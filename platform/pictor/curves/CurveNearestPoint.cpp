// The nearest points of any curve.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/NearestPlace.h"
#include "pictor/curves/analytic/GEllipse.h"

// The curve is evaluated just when the distance or the foot is wanted. The bounds are checked with
// the raw parameter, whichever form t is returned in.
void GCurve::writeFoot(double const* pnt, double rawParam, double* foot, double* t, bool normalized, double* dist,
                       bool* inside) const {
  if (dist || foot) {
    double place[3];
    evaluate(false, rawParam, place);
    if (dist) *dist = vecDist(pnt, place);
    if (foot) std::copy_n(place, 3, foot);
  }
  if (t) *t = normalized ? normalizeParam(rawParam) : rawParam;
  if (inside) *inside = isParamWithin(rawParam);
}

void GCurve::searchNearestPlace(double t0, double t1, NearestPlace* nearest) const { nearest->searchWithin(t0, t1); }

// Compared exactly: a place that is a rounding away from an end doesn't count as the end.
static bool isAtEnd(NearestPlace const& nearest, double const range[2]) {
  return nearest.param == range[0] || nearest.param == range[1];
}

void GCurve::searchBeyondEnds(double const range[2], double reach, NearestPlace* nearest) const {
  double period = 0;
  // On a cyclic curve the two searches share the gap between the ends. With range 0 to 4 and
  // period 6 each side gets 1, so they meet without overlapping; a full turn leaves nothing to
  // search.
  if (isParamCyclic(&period)) reach = std::min(reach, (period - (range[1] - range[0])) / 2);
  if (!(reach > 0)) return;
  nearest->searchBeyond(range[0] - reach, range[0]);
  nearest->searchBeyond(range[1], range[1] + reach);
}

Err GCurve::projectPoint(double const* pnt, double* foot, double* t, bool normalized, double* dist, bool* inside,
                         bool extended) const {
  double range[2];
  if (!pnt || !XYZ(pnt).isFinite()) return ERR_BAD_ARGUMENTS;
  if (getGeomParamRange(range)) return ERR_FAILURE;
  NearestPlace nearest(*this, pnt);
  searchNearestPlace(range[0], range[1], &nearest);
  // Kept from before the search beyond the ends, which works on the same object. ERR_SINGULAR
  // still comes with a foot, one of several equally near, and invertPoint goes on with it.
  bool const equallyFar = nearest.equallyFar;
  if (extended && !equallyFar && isAtEnd(nearest, range)) searchBeyondEnds(range, range[1] - range[0], &nearest);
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
    if (curveType() == GCT_LINE || curveType() == GCT_ARC) {
      XYZ ends[2];
      getEnds(ends[0], ends[1]);
      // With equal distances the start wins.
      int const nearer = vecDistSqr(ends[1], pnt) < vecDistSqr(ends[0], pnt);
      param = range[nearer];
      length = vecDist(ends[nearer], pnt);
    } else {
      // For other kinds a place between the ends may be nearer than both, so the range is searched
      // again, this time without going beyond it.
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

// Doesn't look at the line: the whole range of the curve is searched.
Err GCurve::getRangeNearLine(double const*, double const*, double range[2]) const { return getGeomParamRange(range); }

// The only minimum of the distance from a line. Across its direction the way from it to the curve grows linearly.
Err GCurve::findLinePlaceNearLine(double const* pnt, double const* unitDir, double* t) const {
  double place[3], deriv[3], way[3];
  evaluate(false, 0, place, deriv);
  vecSub(place, pnt, way);
  // Without its part along the line, the derivative makes the squared distance a parabola in t,
  // whose lowest point is taken below. The way needs no such cut, since its part along the line
  // drops out of the product.
  vecLinCom(1, deriv, -vecDot(deriv, unitDir), unitDir, deriv);
  double const speedSqr = vecDot(deriv, deriv);
  // The two lines are parallel, and all places are equally near.
  if (speedSqr <= DOUBLE_EPS * DOUBLE_EPS) return ERR_FAILURE;
  *t = -vecDot(way, deriv) / speedSqr;
  return ERR_SUCCESS;
}

// Seen along the line an arc or ellipse is an ellipse again, with its axes at other angles.
static Err findConicPlaceNearLine(GCurve const& conic, double const* pnt, double const* unitDir, double* t) {
  double start[3], x[3], y[3], way[3], place[3] = {}, radii[2], range[2];
  conic.evaluate(false, 0, start, y, x);  // the second derivative points to the centre
  // A point of the conic is centre + cos(t) x + sin(t) y. At 0 the second derivative is therefore
  // -x, and adding it to the start gives the centre. Afterwards way leads from the centre to the
  // point.
  vecAdd(start, x, way);
  vecSub(pnt, way, way);
  vecScale(x, -1, x);
  for (double* const vec : {x, y, way}) vecLinCom(1, vec, -vecDot(vec, unitDir), unitDir, vec);

  // At this angle the two seen axes are perpendicular, the longer one first. If x and y are
  // perpendicular already, with lengths 1 and 2, atan2(0, -3) is PI and the turn a quarter, which
  // puts y first.
  double const turn = std::atan2(2 * vecDot(x, y), vecDot(x, x) - vecDot(y, y)) / 2;
  // Two places that rounding alone tells apart are equally near.
  double const rounding = 1e-12 * (1 + vecLength(way));
  for (int i = 0; i < 2; ++i) {
    double axis[3];
    vecLinCom(std::cos(turn + i * HALF_PI), x, std::sin(turn + i * HALF_PI), y, axis);
    radii[i] = vecLength(axis);
    // Seen edge on, the conic is flat. The radius becomes exactly 0, and the division by it is
    // skipped.
    if (radii[i] <= rounding) radii[i] = 0;
    if (radii[i] > 0) place[i] = vecDot(way, axis) / radii[i];
    if (std::fabs(place[i]) <= rounding) place[i] = 0;
  }
  (void)conic.getGeomParamRange(range);
  // The seen ellipse counts its parameter from its own first axis, so the range is shifted by the
  // turn and the result shifted back. Any error of the projection, equally near places included,
  // ends as ERR_FAILURE.
  double const seenRange[2] = {range[0] - turn, range[1] - turn};
  GEllipse const seen(XYZ(0, 0, 0), radii[0], radii[1], XYZ(1, 0, 0), XYZ(0, 1, 0), seenRange);
  if (seen.projectPoint(place, nullptr, t)) return ERR_FAILURE;
  *t += turn;
  return ERR_SUCCESS;
}

Err GCurve::projectPointAlongDir(double const* pnt, double const* dir, double* t, bool normalized) const {
  double unitDir[3], range[2], param;
  if (!pnt || !dir || !t || !XYZ(pnt).isFinite() || vecUnit(dir, unitDir)) return ERR_BAD_ARGUMENTS;
  int const type = curveType();
  // The direct solution assumes a constant derivative. A line whose second derivative may differ
  // from 0 is searched like a general curve.
  if (type == GCT_LINE && getDerivBound(2) == 0) {
    if (Err const err = findLinePlaceNearLine(pnt, unitDir, &param)) return err;
  } else if (type == GCT_ARC || type == GCT_ELLIPSE) {
    if (Err const err = findConicPlaceNearLine(*this, pnt, unitDir, &param)) return err;
  } else {
    if (Err const err = getRangeNearLine(pnt, unitDir, range)) return err;
    NearestPlace nearest(*this, pnt, unitDir);
    searchNearestPlace(range[0], range[1], &nearest);
    if (nearest.equallyFar) return ERR_FAILURE;
    if (isAtEnd(nearest, range)) searchBeyondEnds(range, range[1] - range[0], &nearest);
    param = nearest.param;
  }
  *t = normalized ? normalizeParam(param) : param;
  return ERR_SUCCESS;
}
