// Points, derivatives and normals of bicubic spline surfaces.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/hermite/HermiteSurf.h"

static char const A_SOURCE[] = "HermiteSurf";

namespace {

// The basis polynomials of a span and their derivatives, each in the order value at the start, value at the end, slope at
// the start, slope at the end.
struct Basis {
  double value[4], first[4], second[4];

  Basis(double local, double length, bool wantsFirst, bool wantsSecond) {
    evalHermitePolynomials(local, value, wantsFirst ? first : nullptr, wantsSecond ? second : nullptr);
    scaleHermitePolynomials(length, value, wantsFirst ? first : nullptr, wantsSecond ? second : nullptr);
  }

 private:
  // From the unit interval to a span of that length.
  static void scaleHermitePolynomials(double length, double* value, double* first, double* second) {
    for (int i = 0; i < 2; ++i) {
      value[2 + i] *= length;
      if (first) first[i] /= length;
      if (!second) continue;
      second[i] /= length * length;
      second[2 + i] /= length;
    }
  }
};

// The vectors at the four corners of a patch: a row for each basis polynomial in u, a column for each in v.
struct Patch {
  double const* m_vecs[4][4];

  // Corner (a, b) stands at the a-th end in u and the b-th in v.
  void setCorner(int a, int b, SplineSrfNode const& node) {
    m_vecs[a][b] = node.m_iPoint;
    m_vecs[a + 2][b] = node.m_iTangent[0];
    m_vecs[a][b + 2] = node.m_iTangent[1];
    m_vecs[a + 2][b + 2] = node.m_iMixedDer;
  }

  void evalHermiteTensorProduct(double const* u, double const* v, double* out) const {
    double sum[3] = {0, 0, 0};
    for (int a = 0; a < 4; ++a)
      for (int k = 0; k < 3; ++k)
        sum[k] +=
            u[a] * (v[0] * m_vecs[a][0][k] + v[1] * m_vecs[a][1][k] + v[2] * m_vecs[a][2][k] + v[3] * m_vecs[a][3][k]);
    vecScale(sum, 1, out);
  }
};

char const COMPLEX_SINGULARITY[] = "Complex singularity for Hermite surface: normal will be incorrect.";

}

Err HermiteSurf::adjustUVParamsForPeriodicity(double const* uv, int numU, int numV, double* adjusted,
                                              double* period) const {
  double const given[2] = {uv ? uv[0] : 0, uv ? uv[1] : 0};  // both points may be one array
  if (adjusted) adjusted[0] = adjusted[1] = 0;
  if (period) period[0] = period[1] = 0;
  if (!uv || !adjusted || numU < 2 || numV < 2)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for HermiteSurf::adjustUVParamsForPeriodicity.");

  for (int i = 0; i < 2; ++i) {
    adjusted[i] = given[i];
    if (!m_periodic[i]) continue;
    Arr<double> const& params = getParamArr(i);
    double const first = params[0], last = params[(i == 0 ? numU : numV) - 1];
    adjusted[i] = putInRange(given[i], (last + first) * 0.5, last - first);
    if (period) period[i] = last - first;
  }
  return ERR_SUCCESS;
}

void HermiteSurf::findSpanForUV(double const* uv, ParamSide side, int* spanU, int* spanV) const {
  if (spanU) *spanU = 0;
  if (spanV) *spanV = 0;
  if (!uv) return A_WARN(8, "Invalid input for HermiteSurf::findSpanForUV.");
  int* const spans[2] = {spanU, spanV};
  for (int i = 0; i < 2; ++i)
    if (spans[i] && findSpanForParameter(ConstVecAccessorFromArray<double>(getParamArr(i)), uv[i], side, spans[i]))
      return A_WARN(8, "findSpanForParameter failed in HermiteSurf::findSpanForUV.");
}

void HermiteSurf::evaluate(double const* uv, double* P, double (*D1)[3], double (*D2)[2][3], double* N) const {
  if (P) vecZero(P);
  if (D1) std::fill_n(&D1[0][0], 6, 0.0);
  if (D2) std::fill_n(&D2[0][0][0], 12, 0.0);
  if (N) vecScale(vecGetBasis(0), 1, N);

  if (!m_constructedOK) return A_WARN(8, "Invalid HermiteSurf object for evaluate().");
  int const numParams[2] = {m_uParams.size(), m_vParams.size()};
  if (numParams[0] < 2 || numParams[1] < 2) return A_WARN(8, "Too few surface parameters.");
  int const numColumns = getNumNodes(0);
  if (numColumns < 2) return A_WARN(8, "Too few u parameters.");
  // A stored surface may be damaged.
  if (int64_t(numColumns) * getNumNodes(1) != m_NodeArray.size())
    return A_WARN(8, "Invalid HermiteSurf object for evaluate().");

  double at[2], period[2];
  if (adjustUVParamsForPeriodicity(uv, numParams[0], numParams[1], at, period))
    return A_WARN(8, "HermitSurf::evaluate cannot adjust input parameters for periodicity.");

  int spans[2];
  findSpanForUV(at, PS_ABOVE, &spans[0], &spans[1]);
  int next[2];
  double local[2], lengths[2];
  for (int i = 0; i < 2; ++i) {
    double const* const params = getParamArr(i).data();
    next[i] = m_periodic[i] && spans[i] >= numParams[i] - 2 ? 0 : spans[i] + 1;
    lengths[i] = params[next[i]] - params[spans[i]];
    if (next[i] < spans[i]) lengths[i] += period[i];
    if (lengths[i] <= DOUBLE_EPS) return A_WARN(8, "Degenerate domain for HermiteSurf.");
    local[i] = (at[i] - params[spans[i]]) / lengths[i];
  }

  Patch patch;
  SplineSrfNode const* const nodes = m_NodeArray.data();
  for (int a = 0; a < 2; ++a)
    for (int b = 0; b < 2; ++b)
      patch.setCorner(a, b, nodes[(b == 0 ? spans[1] : next[1]) * numColumns + (a == 0 ? spans[0] : next[0])]);

  Basis const u(local[0], lengths[0], D1 || D2 || N, D2), v(local[1], lengths[1], D1 || D2 || N, D2);
  if (P) patch.evalHermiteTensorProduct(u.value, v.value, P);
  if (D2) {
    patch.evalHermiteTensorProduct(u.second, v.value, D2[0][0]);
    patch.evalHermiteTensorProduct(u.first, v.first, D2[0][1]);
    vecScale(D2[0][1], 1, D2[1][0]);
    patch.evalHermiteTensorProduct(u.value, v.second, D2[1][1]);
  }
  if (!D1 && !N) return;

  double own[2][3];
  double(*derivs)[3] = D1 ? D1 : own;
  patch.evalHermiteTensorProduct(u.first, v.value, derivs[0]);
  patch.evalHermiteTensorProduct(u.value, v.first, derivs[1]);
  if (!N) return;
  vecCross(derivs[0], derivs[1], N);
  if (vecUnit(N)) {
    double mixed[3];
    patch.evalHermiteTensorProduct(u.first, v.first, mixed);
    findSingularNormal(uv, derivs, mixed, N);
  }
  if (!m_orientFlag) vecScale(N, -1, N);
}

bool HermiteSurf::isOnEndLine(int dir, int end, double param, double const* deriv) const {
  double const line = end == 0 ? getParamArr(dir).front() : getParamArr(dir).back();
  return std::abs(param - line) * vecLength(deriv) < TessEpsCntrl().getVertexEps();
}

// Where a side has shrunk to a point, the derivative along it vanishes there and grows along the mixed derivative.
void HermiteSurf::findSingularNormal(double const* uv, double const (*D1)[3], double const* mixed, double* N) const {
  vecZero(N);
  double const eps = TessEpsCntrl().getVertexEps();
  bool vanishes[2];
  for (int i = 0; i < 2; ++i) vanishes[i] = (getParamArr(i).back() - getParamArr(i).front()) * vecLength(D1[i]) < eps;
  if (vanishes[0] == vanishes[1]) return A_WARN(5, "%s", COMPLEX_SINGULARITY);

  int const regular = vanishes[0] ? 1 : 0;
  if (isNegligible(mixed))
    return A_WARN(5, "Zero mixed derivative at singularity of Hermite surface: normal will be incorrect.");

  bool const isAtStart = isOnEndLine(regular, 0, uv[regular], D1[regular]);
  bool const isAtEnd = isOnEndLine(regular, 1, uv[regular], D1[regular]);
  double normal[3];
  vecCross(D1[regular], mixed, normal);
  if ((!isAtStart && !isAtEnd) || vecUnit(normal)) return A_WARN(5, "%s", COMPLEX_SINGULARITY);
  vecScale(normal, (regular == 1) == isAtStart ? -1 : 1, N);
}
