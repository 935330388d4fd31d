#include "pictor/curves/splines/DistanceSlope.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "basalt/Vectors.h"

namespace {

constexpr int GREATEST_DEGREE = 3 * BezierSpan::MAX_DEGREE;

constexpr auto BINOMIALS = [] {
  std::array<std::array<double, GREATEST_DEGREE + 1>, GREATEST_DEGREE + 1> rows{};
  for (int n = 0; n <= GREATEST_DEGREE; ++n)
    for (int k = 0; k <= n; ++k) rows[n][k] = k == 0 || k == n ? 1 : rows[n - 1][k - 1] + rows[n - 1][k];
  return rows;
}();

}

// The way from the point to the curve is a quotient Q / w, and half the derivative of its square is
// (Q·Q' w - Q·Q w') / w³. All derivatives of a span share a factor, which has no say in the sign.
DistanceSlope::DistanceSlope(BezierSpan const& span, double const* pnt, double const* unitDir) {
  constexpr double rounding = 1e-14;
  int const degree = span.degree;
  double ways[BezierSpan::MAX_DEGREE + 1][4], steps[BezierSpan::MAX_DEGREE][4], fromPnt[3];
  vecSub(span.origin, pnt, fromPnt);
  double farthest = 0, longestStep = 0, greatestWeight = 0, greatestWeightStep = 0;
  for (int i = 0; i <= degree; ++i) {
    double* const way = ways[i];
    double const weight = way[3] = span.pnts[i][3];
    vecLinCom(1, span.pnts[i], weight, fromPnt, way);
    if (unitDir) vecLinCom(1, way, -vecDot(way, unitDir), unitDir, way);
    farthest = std::max(farthest, vecLength(way) + weight * vecLength(pnt));
    greatestWeight = std::max(greatestWeight, weight);
    if (i == 0) continue;
    double* const step = steps[i - 1];
    for (int k = 0; k < 4; ++k) step[k] = way[k] - ways[i - 1][k];
    longestStep = std::max(longestStep, vecLength(step));
    greatestWeightStep = std::max(greatestWeightStep, std::fabs(step[3]));
  }

  // With their binomials in them the coefficients of a product are plain sums of products.
  auto const &binomials = BINOMIALS[degree], &stepBinomials = BINOMIALS[degree - 1];
  m_degree = 2 * degree - 1;
  std::fill_n(m_coeffs, m_degree + 1, 0);
  for (int i = 0; i <= degree; ++i)
    for (int j = 0; j < degree; ++j) m_coeffs[i + j] += binomials[i] * stepBinomials[j] * vecDot(ways[i], steps[j]);
  m_rounding = rounding * farthest * longestStep;

  if (greatestWeightStep > 0) {
    double products[2 * BezierSpan::MAX_DEGREE], squares[2 * BezierSpan::MAX_DEGREE + 1] = {};
    std::copy_n(m_coeffs, m_degree + 1, products);
    for (int i = 0; i <= degree; ++i)
      for (int j = 0; j <= degree; ++j) squares[i + j] += binomials[i] * binomials[j] * vecDot(ways[i], ways[j]);
    m_degree = 3 * degree - 1;
    std::fill_n(m_coeffs, m_degree + 1, 0);
    for (int j = 0; j <= degree; ++j)
      for (int i = 0; i < 2 * degree; ++i) m_coeffs[i + j] += products[i] * binomials[j] * ways[j][3];
    for (int j = 0; j < degree; ++j)
      for (int i = 0; i <= 2 * degree; ++i) m_coeffs[i + j] -= squares[i] * stepBinomials[j] * steps[j][3];
    m_rounding = rounding * farthest * (longestStep * greatestWeight + farthest * greatestWeightStep);
  }
  for (int i = 0; i <= m_degree; ++i) m_coeffs[i] /= BINOMIALS[m_degree][i];
}

bool DistanceSlope::vanishes() const {
  return std::all_of(m_coeffs, m_coeffs + m_degree + 1, [this](double coeff) { return !signOf(coeff, m_rounding); });
}

// Rounding may hide either sign, so it counts as the one that makes another root.
int DistanceSlope::countRoots() const {
  int count = 0, sign = 0;
  for (int i = 0; i <= m_degree; ++i) {
    int const own = signOf(m_coeffs[i], m_rounding), next = own ? own : -sign;
    if (sign ? next != sign : !own) ++count;
    sign = next;
  }
  return count;
}

DistanceSlope DistanceSlope::splitOffFirstHalf() {
  DistanceSlope first;
  first.m_degree = m_degree;
  first.m_rounding = m_rounding;
  ::splitOffFirstHalf(m_degree, m_coeffs, first.m_coeffs);
  return first;
}
