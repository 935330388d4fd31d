#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/projection/IsoparametricCurves.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/offset/OffsetTangent.h"
#include "surfaces/parameters/IsolineApproximator.h"

static char const A_SOURCE[] = "IsoparametricCurves";

namespace {

class SrfIsolineOffsetApproximator : public IsolineApproximator {
 public:
  SrfIsolineOffsetApproximator(Surface const* surface, int varyingIndex, double const* range, double fixedValue,
                               double offsetDist)
      : IsolineApproximator(surface, varyingIndex, range[0], range[1], fixedValue), m_offsetDist(offsetDist) {}

  Err evaluateFcn(double t, double* pnt, double* deriv) override {
    XYZ onSurface, normal;
    double D1[2][3], D2[2][2][3];
    evaluateOnSurface(t, onSurface, deriv ? D1 : nullptr, deriv ? D2 : nullptr, normal);
    vecLinCom(1, onSurface, m_offsetDist, normal, pnt);
    if (!deriv) return ERR_SUCCESS;
    XYZ const n = vecCross(D1[0], D1[1]);
    double const length = vecDot(normal, n);  // negative where the normal points against n
    if (std::abs(length) < DOUBLE_EPS) {
      computeOffsetTangentByDifference(*m_surface, getUV(t), m_varying, normal, m_offsetDist, deriv);
      return ERR_SUCCESS;
    }
    XYZ const nDeriv = vecCross(D2[0][m_varying], D1[1]) + vecCross(D1[0], D2[1][m_varying]);
    XYZ const normalDeriv = nDeriv * (1 / length) - n * (vecDot(n, nDeriv) / (length * length * length));
    vecLinCom(1, D1[m_varying], m_offsetDist, normalDeriv, deriv);
    return ERR_SUCCESS;
  }

 private:
  double const m_offsetDist;
};

}

Owner<GCurve> createOffsetIsolineCurve(Surface const* surface, bool firstParamVaries, double fixedValue,
                                       double const* range, double offsetDist, Err* err) {
  if (err) *err = ERR_SUCCESS;
  if (!surface) {
    if (err) *err = ERR_BAD_ARGUMENTS;
    return A_FAIL(nullptr, 5, "Invalid input for createOffsetIsolineCurve.");
  }
  SrfIsolineOffsetApproximator approximator(surface, firstParamVaries ? 0 : 1, range, fixedValue, offsetDist);
  approximator.computeInitialParams();
  Owner<GHermiteSpline> spline(new GHermiteSpline(-1));
  Err evalErr = ERR_SUCCESS;
  Err const fitErr = spline->approximateFcn(approximator, &evalErr);
  if (!fitErr) return spline;
  if (err) *err = fitErr == ERR_SINGULAR || evalErr == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
  return nullptr;
}
