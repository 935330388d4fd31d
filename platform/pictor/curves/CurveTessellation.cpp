// Number and places of the points that stand for a curve.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/CurveParams.h"
#include "pictor/curves/splines/GNurbSpline.h"

// Takes rounding out of a quotient before it is rounded up.
static constexpr double QUOTIENT_SLACK = 1e-6;

Err getNumTessPntsFromDeriv2Bnd(double tol, double bound, double span, int* count, bool) {
  if (!count) return ERR_BAD_ARGUMENTS;
  if (!(tol > DOUBLE_EPS) || !std::isfinite(tol) || !std::isfinite(bound) || !std::isfinite(span)) return ERR_FAILURE;
  // The chord error of a step h is at most bound h² / 8; a little less than 8 keeps it below tol after rounding.
  double const steps = std::ceil(std::fabs(span) * std::sqrt(std::max(bound, 0.0) / (7.98 * tol)) - QUOTIENT_SLACK);
  *count = static_cast<int>(std::clamp(steps + 1, 2.0, 1e9));
  return ERR_SUCCESS;
}

double GCurve::getTurning(double t0, double t1) const {
  int const steps = getStepsPerPiece();
  double total = 0, former[3], deriv[3];
  evaluate(false, t0, nullptr, former);
  for (double t = t0; t < t1;) {
    double const end = std::min(getNextKnot(t), t1);
    for (int i = 1; i <= steps; ++i) {
      evaluate(false, std::lerp(t, end, double(i) / steps), nullptr, deriv);
      total += vecAngle(former, deriv);
      std::copy_n(deriv, 3, former);
    }
    t = end;
  }
  return total;
}

// No less than `getTurning` finds. A span of a spline turns by less than a half turn at each inner control point, and by no
// more at a corner.
static double getMostTurning(GCurve const& curve, double t0, double t1) {
  int const type = curve.curveType();
  if (type == GCT_ARC || type == GCT_HELIX) return UNSET_DOUBLE;  // they tell it at once, however often they turn
  int halfTurnsPerPiece = curve.getStepsPerPiece();
  if (type == GCT_ELLIPSE) halfTurnsPerPiece = 1;
  // Where a periodic spline starts anew, rounding may hide knots: a piece holds several spans then.
  double natural[2];
  if (curve.getNaturalRange(natural) && t0 >= natural[0] && t1 <= natural[1]) {
    if (type == GCT_HERMITE) halfTurnsPerPiece = 2;
    if (type == GCT_NURBS) halfTurnsPerPiece = static_cast<GNurbSpline const&>(curve).getDegree();
  }
  double most = PI;  // a corner where the curve closes
  for (double t = t0; t < t1; t = curve.getNextKnot(t)) most += halfTurnsPerPiece * PI;
  return most;
}

double GCurve::getBendBound(double, double) const { return getDerivBound(2); }

Err GCurve::getNumTessPnts(TessellationTols const& tols, int* count, double const range[2], bool) const {
  constexpr double minSteps = 2, maxSteps = 10000;  // a curved kind always has an inner point
  if (!count) return ERR_BAD_ARGUMENTS;
  double own[2] = {0, 0};
  bool const open = !range && getGeomParamRange(own);
  if (range) std::copy_n(range, 2, own);
  if (!open && (!std::isfinite(own[0]) || !std::isfinite(own[1]))) return ERR_BAD_ARGUMENTS;
  if (own[1] < own[0]) std::swap(own[0], own[1]);

  int chordCount = 0;
  double const span = open ? 0 : own[1] - own[0];
  if (Err const err = getNumTessPntsFromDeriv2Bnd(tols.getChordTol(), getBendBound(own[0], own[1]), span, &chordCount))
    return err;
  if (open || curveType() == GCT_LINE) {
    *count = 2;
    return ERR_SUCCESS;
  }
  double const angle = tols.getAngleTol();
  double const largestAngle = angle > 0 && angle <= TWO_PI ? std::min(angle, HALF_PI) : HALF_PI;
  double steps = std::max(minSteps, chordCount - 1.0);
  if (getMostTurning(*this, own[0], own[1]) > steps * largestAngle)
    steps = std::max(steps, std::ceil(getTurning(own[0], own[1]) / largestAngle - QUOTIENT_SLACK));
  *count = static_cast<int>(std::min(steps, maxSteps)) + 1;
  return ERR_SUCCESS;
}

Err tessellateCurve(GCurve const* curve, TessellationTols const& tols, Arr<double>* params, Arr<double[3]>* pnts,
                    double const range[2], bool oldRule) {
  if (!curve) return ERR_BAD_ARGUMENTS;
  double own[2];
  if (range) {
    std::copy_n(range, 2, own);
  } else if (curve->getGeomParamRange(own)) {
    return ERR_FAILURE;  // open ends have no points
  }
  int count = 0;
  if (Err const err = curve->getNumTessPnts(tols, &count, own, oldRule)) return err;
  Arr<double> ownParams;
  if (!params) params = &ownParams;
  params->resize(count);
  for (int i = 0; i < count; ++i) (*params)[i] = std::lerp(own[0], own[1], double(i) / (count - 1));
  if (!pnts) return ERR_SUCCESS;
  pnts->clear();
  evaluatePoints(*curve, *params, pnts);
  return ERR_SUCCESS;
}

Err getSecondDerivBoundForCurve(GCurve const* curve, double, bool, double* bound) {
  if (!curve || !bound) return ERR_BAD_ARGUMENTS;
  *bound = curve->getDerivBound(2);
  return ERR_SUCCESS;
}
