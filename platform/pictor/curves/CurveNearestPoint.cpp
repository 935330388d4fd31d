// The nearest points of any curve.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"

void GCurve::writeFoot(double const* pnt, double rawParam, double* foot, double* t, bool normalized, double* dist,
                       bool* inside) const {
  double place[3];
  evaluate(false, rawParam, place);
  if (dist) *dist = vecDist(pnt, place);
  if (foot) std::copy_n(place, 3, foot);
  if (t) *t = normalized ? normalizeParam(rawParam) : rawParam;
  if (inside) *inside = isParamWithin(rawParam);
}

namespace {

// Looks for the nearest of all places where the distance from a point, or from a line through it, has a minimum.
class NearestPlace : BracketedRoot {
 public:
  double param = 0, dist = UNSET_DOUBLE;
  bool equallyFar = true;  // all samples are

  NearestPlace(GCurve const& curve, double const* pnt, double const* unitDir = nullptr)
      : m_curve(curve), m_pnt(pnt), m_dir(unitDir) {}

  // The nearest place between two ascending parameters within the bounds.
  void searchWithin(double t0, double t1) {
    // Between two knots the curve can't come much nearer than it is there: its greatest speed limits the way to the point
    // and back. So most pieces of a long curve are out of the question.
    double const speed = m_curve.getDerivBound(1);
    double reach = UNSET_DOUBLE;
    for (double t = t0;; t = findPieceEnd(t, t1)) {
      sample(t);
      reach = std::min(reach, m_sampleDist);
      if (!(t < t1)) break;
    }
    double slope = sample(t0);
    if (slope >= 0) consider(t0);
    for (double t = t0; t < t1;) {
      double const end = findPieceEnd(t, t1), startDist = m_sampleDist, endSlope = sample(end);
      double const nearest = (startDist + m_sampleDist - speed * (end - t)) / 2;
      bool const tooFar = speed > 0 && nearest > reach + DOUBLE_EPS;
      slope = tooFar ? endSlope : searchPiece(t, end, slope);
      t = end;
    }
    if (slope < 0) consider(t1);
  }

  // A perpendicular foot between two ascending parameters beyond the bounds.
  void searchBeyond(double t0, double t1) {
    double slope = sample(t0);
    for (double t = t0; t < t1;) {
      double const end = findPieceEnd(t, t1);
      slope = searchPiece(t, end, slope);
      t = end;
    }
  }

 private:
  GCurve const& m_curve;
  double const* m_pnt;
  double const* m_dir;
  double m_sampleDist = 0;

  double findPieceEnd(double t, double last) const { return std::min(m_curve.getNextKnot(t), last); }

  // Returns the slope at the end of the piece.
  double searchPiece(double start, double end, double slope) {
    int const steps = m_curve.curveType() == 0 ? 16 : 8;
    double t = start;
    for (int i = 1; i <= steps; ++i) {
      double const next = i < steps ? std::lerp(start, end, double(i) / steps) : end;
      double const nextSlope = sample(next);
      double root;
      if (slope < 0 && nextSlope >= 0 && !solve(t, next, &root)) consider(root);
      t = next;
      slope = nextSlope;
    }
    return slope;
  }

  // The way from the point, or from the line, to the curve; its product with the derivative is half the slope of the
  // squared distance.
  void getWay(double t, double* way, double* deriv) const {
    double place[3];
    m_curve.evaluate(false, t, place, deriv);
    vecSub(place, m_pnt, way);
    if (m_dir) vecLinCom(1, way, -vecDot(way, m_dir), m_dir, way);
  }

  Err f(double t, double* value) override {
    double way[3], deriv[3];
    getWay(t, way, deriv);
    *value = vecDot(way, deriv);
    return ERR_SUCCESS;
  }

  double sample(double t) {
    double way[3], deriv[3];
    getWay(t, way, deriv);
    m_sampleDist = vecLength(way);
    double const slope = vecDot(way, deriv);
    if (std::fabs(slope) > DOUBLE_EPS * vecLength(deriv)) equallyFar = false;
    return slope;
  }

  // Of equal distances the first counts: the smallest parameter, and a place within the bounds before one beyond.
  void consider(double t) {
    double way[3];
    getWay(t, way, nullptr);
    double const length = vecLength(way);
    if (length >= dist - 1e-12 * (1 + length)) return;
    param = t;
    dist = length;
  }
};

}

Err GCurve::projectPoint(double const* pnt, double* foot, double* t, bool normalized, double* dist, bool* inside,
                         bool extended) const {
  double range[2];
  if (!pnt || !XYZ(pnt).isFinite()) return ERR_BAD_ARGUMENTS;
  if (getGeomParamRange(range)) return ERR_FAILURE;
  NearestPlace nearest(*this, pnt);
  nearest.searchWithin(range[0], range[1]);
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
      nearest.searchWithin(range[0], range[1]);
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
    nearest.searchWithin(range[0], range[1]);
    if (nearest.equallyFar) return ERR_FAILURE;
    param = nearest.param;
  }
  *t = normalized ? normalizeParam(param) : param;
  return ERR_SUCCESS;
}
