#include "solids/sweptSurfaces/MultiSectionInterpolationHelper.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/solvers/Interpolation.h"

static char const A_SOURCE[] = "SweepUtils";

MultiSectionInterpolationHelper::MultiSectionInterpolationHelper(Arr<double> const& params)
    : m_numParams(params.size()), m_params(params) {
  invertTangentSystem();
}

void MultiSectionInterpolationHelper::invertTangentSystem() {
  int const n = m_numParams;
  if (n < 2) return A_WARN(8, "Number of params < 2 in MultiSectionInterpolationHelper");
  m_segLengths.resize(n - 1);
  for (int i = 0; i + 1 < n; ++i) {
    m_segLengths[i] = m_params[i + 1] - m_params[i];
    if (!(m_segLengths[i] > DOUBLE_EPS)) return A_WARN(5, "Invalid segment length");
  }

  m_invTriDiag.resize(n, n);
  if (n == 2) {
    m_invTriDiag.setIdentity();
  } else {
    Arr<double> diagonal(n), upper(n), lower(n);
    setTriDiagonals(diagonal, upper, lower);
    if (invertTriDiagonalMatrix(diagonal, upper, lower, m_invTriDiag))
      return A_WARN(5, "Unexpected Error - Could not invert matrix");
  }
  m_constructedOK = true;
}

// Second derivatives agree at inner sections; the end tangents are given as they are.
void MultiSectionInterpolationHelper::setTriDiagonals(Arr<double>& diagonal, Arr<double>& upper,
                                                      Arr<double>& lower) const {
  diagonal.front() = diagonal.back() = 1;
  for (int i = 1; i + 1 < m_numParams; ++i) {
    double const before = m_segLengths[i - 1], after = m_segLengths[i];
    lower[i] = after;
    diagonal[i] = 2 * (before + after);
    upper[i] = before;
  }
}

Err invertTriDiagonalMatrix(Arr<double>& diagonal, Arr<double>& upper, Arr<double> const& lower, Matrix& result) {
  int const n = diagonal.size();
  if (n < 2 || upper.size() != n || lower.size() != n || result.rows() != n || result.cols() != n)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for invertTriDiagonalMatrix");

  result.setIdentity();
  for (int k = 0; k < n; ++k) {
    double const pivot = diagonal[k];
    if (std::abs(pivot) < DOUBLE_EPS) return ERR_SINGULAR;
    double* const row = result[k];
    upper[k] *= 1 / pivot;
    for (int j = 0; j <= k; ++j) row[j] *= 1 / pivot;
    if (k + 1 == n) break;
    diagonal[k + 1] -= lower[k + 1] * upper[k];
    for (int j = 0; j <= k + 1; ++j) result[k + 1][j] -= lower[k + 1] * row[j];
  }
  for (int k = n - 2; k >= 0; --k)
    for (int j = 0; j < n; ++j) result[k][j] -= upper[k] * result[k + 1][j];
  return ERR_SUCCESS;
}

// At the ends the slopes of the parabolas through the three values there.
XYZ MultiSectionInterpolationHelper::getTangentRhs(Arr<double[3]> const& values, int i) const {
  int const last = m_numParams - 1;
  if (i == 0) {
    double const a = m_segLengths[0], b = m_segLengths[1];
    return -(2 * a + b) / (a * (a + b)) * XYZ(values[0]) + (a + b) / (a * b) * XYZ(values[1]) -
           a / (b * (a + b)) * XYZ(values[2]);
  }
  if (i == last) {
    double const a = m_segLengths[last - 2], b = m_segLengths[last - 1];
    return b / (a * (a + b)) * XYZ(values[last - 2]) - (a + b) / (a * b) * XYZ(values[last - 1]) +
           (a + 2 * b) / (b * (a + b)) * XYZ(values[last]);
  }
  double const before = m_segLengths[i - 1], after = m_segLengths[i];
  return 3 * (after / before) * (XYZ(values[i]) - XYZ(values[i - 1])) +
         3 * (before / after) * (XYZ(values[i + 1]) - XYZ(values[i]));
}

Err MultiSectionInterpolationHelper::computeTangentRhs(Arr<double[3]> const& values, Arr<double[3]>& rhs) const {
  if (!accepts(values) || rhs.size() != m_numParams) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  if (m_numParams < 3) return ERR_NOT_APPLICABLE;
  for (int i = 0; i < m_numParams; ++i) vecScale(getTangentRhs(values, i), 1, rhs[i]);
  return ERR_SUCCESS;
}

Err MultiSectionInterpolationHelper::computeTangents(Arr<double[3]> const& values, Arr<double[3]>& tangents) const {
  if (!accepts(values) || tangents.size() != m_numParams) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  if (m_numParams == 2) return getSegmentTangents(values, 0, tangents[0], tangents[1]);
  Arr<double[3]> rhs(m_numParams);
  if (computeTangentRhs(values, rhs)) return ERR_FAILURE;
  for (int i = 0; i < m_numParams; ++i) {
    vecZero(tangents[i]);
    for (int j = 0; j < m_numParams; ++j) vecLinCom(1, tangents[i], m_invTriDiag[i][j], rhs[j], tangents[i]);
  }
  return ERR_SUCCESS;
}

// Surfaces ask this for every point, so nothing is allocated.
Err MultiSectionInterpolationHelper::getSegmentTangents(Arr<double[3]> const& values, int index, double* startTangent,
                                                        double* endTangent) const {
  if (!accepts(values) || index < 0 || index + 1 >= m_numParams) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  if (m_numParams == 2) {
    for (double* const tangent : {startTangent, endTangent})
      evalLinearSegment(values[0], values[1], m_segLengths[0], 0, nullptr, tangent);
    return ERR_SUCCESS;
  }
  XYZ tangents[2];
  for (int j = 0; j < m_numParams; ++j) {
    XYZ const rhs = getTangentRhs(values, j);
    for (int end = 0; end < 2; ++end) tangents[end] = tangents[end] + m_invTriDiag[index + end][j] * rhs;
  }
  vecScale(tangents[0], 1, startTangent);
  vecScale(tangents[1], 1, endTangent);
  return ERR_SUCCESS;
}

// An inner section belongs to the segment that ends there.
int MultiSectionInterpolationHelper::findSegment(double t) const {
  int segment = 0;
  while (segment + 2 < m_numParams && t > m_params[segment + 1]) ++segment;
  return segment;
}

Err MultiSectionInterpolationHelper::evaluateWithTangents(Arr<double[3]> const& values, Arr<double[3]> const& tangents,
                                                          double t, double* pnt, double* deriv) const {
  if (!accepts(values) || tangents.size() != m_numParams) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  if (m_numParams == 2) {
    evaluateLinear(values, t, pnt, deriv);
    return ERR_SUCCESS;
  }
  int const i = findSegment(t);
  double const h = m_segLengths[i];
  evalHermiteSegment(values[i], values[i + 1], tangents[i], tangents[i + 1], (t - m_params[i]) / h, h, pnt, deriv);
  return ERR_SUCCESS;
}

Err MultiSectionInterpolationHelper::evaluate(Arr<double[3]> const& values, double t, double* pnt,
                                              double* deriv) const {
  if (!accepts(values)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  if (m_numParams == 2) {
    evaluateLinear(values, t, pnt, deriv);
    return ERR_SUCCESS;
  }
  int const i = findSegment(t);
  double const h = m_segLengths[i];
  double startTangent[3], endTangent[3];
  if (getSegmentTangents(values, i, startTangent, endTangent)) return ERR_FAILURE;
  evalHermiteSegment(values[i], values[i + 1], startTangent, endTangent, (t - m_params[i]) / h, h, pnt, deriv);
  return ERR_SUCCESS;
}

void MultiSectionInterpolationHelper::evaluateLinear(Arr<double[3]> const& values, double t, double* pnt,
                                                     double* deriv) const {
  double const h = m_segLengths[0];
  evalLinearSegment(values[0], values[1], h, (t - m_params[0]) / h, pnt, deriv);
}

void evalHermiteSegment(double const* startValue, double const* endValue, double const* startTangent,
                        double const* endTangent, double s, double h, double* pnt, double* deriv) {
  double value[4], slope[4];
  evalHermitePolynomials(s, value, slope);
  // The basis runs over the unit interval.
  for (int c = 0; c < 3; ++c) {
    double const coefficients[4] = {startValue[c], endValue[c], h * startTangent[c], h * endTangent[c]};
    double sum = 0, slopeSum = 0;
    for (int k = 0; k < 4; ++k) {
      sum += value[k] * coefficients[k];
      slopeSum += slope[k] * coefficients[k];
    }
    if (pnt) pnt[c] = sum;
    if (deriv) deriv[c] = slopeSum / h;
  }
}

void evalLinearSegment(double const* startValue, double const* endValue, double h, double s, double* pnt,
                       double* deriv) {
  if (pnt) vecLinCom(1 - s, startValue, s, endValue, pnt);
  if (deriv) vecScale(XYZ(endValue) - XYZ(startValue), 1 / h, deriv);
}
