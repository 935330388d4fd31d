#include "surfaces/hermite/HermiteSrfApproximatorHelper.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/UV.h"
#include "pictor/curves/Tolerances.h"

static char const A_SOURCE[] = "HermiteSurf";

namespace {

constexpr double TENTH_DEGREE_SQR = 3.04617419786708e-06, DEGREE_SQR = 3.0461741978670797e-04;

// Between two derivatives, up to a half turn.
double getAngleSqr(double const* a, double const* b) {
  double const angle = vecAngle(a, b);
  double const folded = angle >= PI ? TWO_PI - angle : angle;
  return folded * folded;
}

}

HermiteSrfApproximatorHelper::HermiteSrfApproximatorHelper(TessEpsCntrl const* tols)
    : m_vertexTol((tols ? *tols : TessEpsCntrl()).getVertexEps()),
      m_vertexTolSq(m_vertexTol * m_vertexTol),
      m_tightDistTolSq(0.01 * m_vertexTolSq),
      m_looseDistTolSq(100 * m_vertexTolSq),
      m_tightAngleTolSq(TENTH_DEGREE_SQR),
      m_looseAngleTolSq(DEGREE_SQR) {}

HermiteSrfApproximatorHelper::~HermiteSrfApproximatorHelper() = default;

bool HermiteSrfApproximatorHelper::shouldPreCheckCell() const { return false; }
bool HermiteSrfApproximatorHelper::shouldCheckCell(SplineSrfNode const*, SplineSrfNode const*, SplineSrfNode const*,
                                                   SplineSrfNode const*, double, double) const {
  return true;
}

Err HermiteSrfApproximatorHelper::evaluateOrKeepErr(double const* uv, double* P, double (*D1)[3], double* twist) const {
  Err const err = evaluateFcn(uv, P, D1, twist);
  if (!err) return ERR_SUCCESS;
  setEvalErr(err);
  return err == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
}

// Inside, small surfaces need the vertex tolerance itself.
Err HermiteSrfApproximatorHelper::determineTolerances() {
  constexpr double SMALL = 1;
  Arr<double> const &u = m_InitUParamSet, &v = m_InitVParamSet;
  double D1[2][3];
  if (Err const err = evaluateOrKeepErr(UV((u.front() + u.back()) / 2, (v.front() + v.back()) / 2), nullptr, D1))
    return err;
  double const size = std::max((u.back() - u.front()) * vecLength(D1[0]), (v.back() - v.front()) * vecLength(D1[1]));
  if (size < SMALL) m_looseDistTolSq = m_vertexTolSq;
  return ERR_SUCCESS;
}

Err HermiteSrfApproximatorHelper::checkFcn(double const* uv, double const* P, double const (*D1)[3], bool tight,
                                           double const* scale, bool* fails, double* distSq) const {
  if (fails) *fails = true;
  if (distSq) *distSq = 0;
  if (!fails) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for HermiteSrfApproximatorHelper::checkFcn.");
  double fcnP[3], fcnD1[2][3];
  if (Err const err = evaluateOrKeepErr(uv, fcnP, fcnD1))
    return A_FAIL(err, 5, "Evaluator failed in HermiteSrfApproximatorHelper::checkFcn.");
  *fails = !checkPntsDerivs(P, D1, fcnP, fcnD1, tight, scale, distSq);
  return ERR_SUCCESS;
}

// A wrong direction counts only where it moves a point by more than the vertex tolerance, from side to side of the cell.
bool HermiteSrfApproximatorHelper::checkPntsDerivs(double const* P, double const (*D1)[3], double const* fcnP,
                                                   double const (*fcnD1)[3], bool tight, double const* scale,
                                                   double* distSq) const {
  double const foundDistSq = vecDistSqr(P, fcnP);
  if (distSq) *distSq = foundDistSq;
  if (!(foundDistSq <= (tight ? m_tightDistTolSq : m_looseDistTolSq))) return false;
  for (int i = 0; i < 2; ++i) {
    double const angleSqr = getAngleSqr(D1[i], fcnD1[i]);
    if (angleSqr <= (tight ? m_tightAngleTolSq : m_looseAngleTolSq)) continue;
    double const lengthSqr = vecDot(fcnD1[i], fcnD1[i]) * (scale ? scale[i] * scale[i] : 1);
    if (lengthSqr > m_vertexTolSq && lengthSqr * angleSqr > m_vertexTolSq) return false;
  }
  return true;
}

Err HermiteSrfApproximatorHelper::periodicityCheckFcn(int dir, bool* periodic) const {
  if (!periodic)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for HermiteSrfApproximatorHelper::periodicityCheckFcn.");
  *periodic = true;
  Arr<double> const &along = dir == 0 ? m_InitUParamSet : m_InitVParamSet,
                    &across = dir == 0 ? m_InitVParamSet : m_InitUParamSet;
  for (int k = 0; k < across.size() && *periodic; ++k) {
    double P[2][3], D1[2][2][3];
    for (int end = 0; end < 2; ++end) {
      double const t = end == 0 ? along.front() : along.back();
      if (Err const err = evaluateOrKeepErr(dir == 0 ? UV(t, across[k]) : UV(across[k], t), P[end], D1[end]))
        return err;
    }
    *periodic = checkPntsDerivs(P[0], D1[0], P[1], D1[1], /*tight=*/true, /*scale=*/nullptr, /*distSq=*/nullptr);
  }
  return ERR_SUCCESS;
}
