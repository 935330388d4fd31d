/*
 * Provides the checks by which a spline fit judges its result against a function, and the offset
 * of a curve as such a function. The fit evaluates the function at its nodes, then passes points
 * and derivatives of the spline to the check, which evaluates the function again at the same
 * parameter and compares. The initial parameters are where the fit starts, so they have to be
 * filled, and thinned if wanted, before it runs. The check itself answers a failed evaluation with
 * a general error and leaves the precise one in m_err.
 */
#include "pictor/curves/splines/SplineApproximatorHelper.h"

#include <algorithm>
#include <cmath>

#include "basalt/Utilities.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "SplineApproximatorHelper";

SplineApproximatorHelper::SplineApproximatorHelper(TessEpsCntrl const* tols) {
  if (tols) m_tessEpsCntrl = *tols;
}

SplineApproximatorHelper::~SplineApproximatorHelper() = default;

Err SplineApproximatorHelper::checkFcn(double t, double const* pnt, double const* deriv, bool* bad) {
  if (!bad) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SplineApproximatorHelper::checkFcn.");
  *bad = true;
  double fcnPnt[3], fcnDeriv[3];
  m_err = evaluateFcn(t, fcnPnt, fcnDeriv);
  if (m_err) return ERR_FAILURE;
  // Success with `bad` still true means that the check worked and the spline is too far off. The
  // negated comparison also catches a distance that isn't a number.
  if (!(vecDist(pnt, fcnPnt) <= 0.1 * m_tessEpsCntrl.getVertexEps())) return ERR_SUCCESS;
  // Only directions are compared, not lengths, and a null derivative on either side has none to
  // compare.
  bool const hasDirections = !vecIsNull(deriv) && !vecIsNull(fcnDeriv);
  *bad = hasDirections && vecAngle(deriv, fcnDeriv) > TENTH_DEGREE * m_tangencyTolFactor;
  return ERR_SUCCESS;
}

Err SplineApproximatorHelper::periodicityCheckFcn(bool* periodic) {
  if (!periodic) return ERR_BAD_ARGUMENTS;
  *periodic = false;
  return ERR_SUCCESS;
}

Err SplineApproximatorHelper::reduceInitParamSet(Arr<double[3]> const& unitTangents, Arr<double> const& curvatures) {
  int const n = m_InitParamSet.size();
  if (unitTangents.size() != n || curvatures.size() != n) return ERR_BAD_ARGUMENTS;
  if (n < 3) return ERR_SUCCESS;

  Arr<double> kept;
  int last = 0;
  kept.append(m_InitParamSet[0]);
  // Looks one ahead: a parameter may go only if the one after it still resembles the last kept
  // one. With equal tangents and curvatures 1, 1.1, 1.2 and 1.4, the second goes, since 0.2 is
  // within 1.2 / 4, but the third stays, since 0.4 exceeds 1.4 / 4. Both ends are kept.
  for (int i = 1; i + 1 < n; ++i) {
    double const k0 = std::fabs(curvatures[last]);
    double const k1 = std::fabs(curvatures[i + 1]);
    bool const alike = vecAngle(unitTangents[last], unitTangents[i + 1]) < TessDefaults::TessAngleTol &&
                       std::fabs(k1 - k0) <= std::max(k0, k1) / 4;
    if (alike) continue;
    kept.append(m_InitParamSet[i]);
    last = i;
  }
  kept.append(m_InitParamSet[n - 1]);
  m_InitParamSet.swap(kept);
  return ERR_SUCCESS;
}

Err SplineApproximatorHelper::reduceInitParamSet(Arr<XYZ> const& unitTangents, Arr<double> const& curvatures) {
  return reduceInitParamSet(XYZConversion::convertXYZArrToVec3ds_(unitTangents), curvatures);
}

void SplineApproximatorHelper::setTangencyTolFactor(double factor) {
  if (factor > 0) m_tangencyTolFactor = factor;
}

OffsetCurveApproximator::OffsetCurveApproximator(double dist, double const* normal, GCurve const* curve)
    : m_dist(dist), m_normal(normal), m_pCurve(curve) {
  (void)m_normal.unit();
}

Err OffsetCurveApproximator::evaluateFcn(double t, double* pnt, double* deriv) {
  if (!m_pCurve) return ERR_BAD_ARGUMENTS;
  double curvePnt[3], d1[3], d2[3], way[3], bend[3], across[3], side[3], length;
  m_pCurve->evaluate(false, t, curvePnt, d1, d2);
  vecScale(d1, 1, way);
  vecScale(d2, 1, bend);
  if (vecIsNull(d1)) {  // the curve rests, and the next derivatives tell where it goes
    double tangent[3], d3[3];
    m_pCurve->evaluate(false, t, nullptr, nullptr, nullptr, tangent);
    if (Err const err = m_pCurve->evaluateThirdDerivative(false, t, d3)) return err;
    // Close to a rest the first derivative is about h d2 + h² d3 / 2. Divided by h it is d2 + h d3
    // / 2, which has the value d2 and the derivative d3 / 2. The tangent chooses the sign.
    double const sense = vecDot(d2, tangent) < 0 ? -1 : 1;
    vecScale(d2, sense, way);
    vecScale(d3, sense / 2, bend);
  }
  vecCross(way, m_normal, across);
  // Fails where the curve runs along the normal, as there is no side to move to.
  if (Err const err = vecUnit(across, side, &length)) return err;
  if (pnt) vecLinCom(1, curvePnt, m_dist, side, pnt);
  if (deriv) {
    double turning[3];
    vecCross(bend, m_normal, turning);
    // The derivative of a unit vector is the part of the change across it, divided by the length
    // before scaling.
    vecDecompose(turning, side, nullptr, turning);
    vecLinCom(1, d1, m_dist / length, turning, deriv);
  }
  return ERR_SUCCESS;
}

Err OffsetCurveApproximator::periodicityCheckFcn(bool* periodic) {
  if (!periodic || !m_pCurve || m_InitParamSet.empty()) return ERR_BAD_ARGUMENTS;
  double period;
  *periodic = m_pCurve->isParamCyclic(&period) && almostEqual(m_InitParamSet.back() - m_InitParamSet.front(), period);
  return ERR_SUCCESS;
}
