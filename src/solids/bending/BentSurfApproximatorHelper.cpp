/*
 * Presents the bent surface to a Hermite fit: a point of the surface to bend is evaluated and sent
 * through the bending map, and its partial derivatives through the map's derivative. The mixed
 * derivative is taken by finite differences of those partials, with evaluateFcn called again
 * without it.
 */
#include "solids/bending/BentSurfApproximatorHelper.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "solids/bending/GeometryBender.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "GeometryBending";

BentSurfApproximatorHelper::BentSurfApproximatorHelper(Surface const& surf, GeometryBender const& bender)
    : HermiteSrfApproximatorHelper(/*tols=*/nullptr), m_surfToBend(surf), m_bender(bender) {
  double corners[2][2];
  (void)surf.getEnvelopeCorners(corners);
  // The fit starts from the envelope's corner values in u and v.
  for (int end : {0, 1}) {
    m_InitUParamSet.append(corners[end][0]);
    m_InitVParamSet.append(corners[end][1]);
  }
}

Err BentSurfApproximatorHelper::evaluateFcn(double const* uv, double* pnt, double (*derivs)[3],
                                            double* mixedDeriv) const {
  if (pnt) vecZero(pnt);
  for (int i = 0; derivs && i < 2; ++i) vecZero(derivs[i]);
  if (mixedDeriv) vecZero(mixedDeriv);
  if (!uv) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BentSurfApproximatorHelper::evaluateFcn.");

  XYZ source;
  double sourceDerivs[2][3];
  m_surfToBend.evaluate(uv, source, derivs ? sourceDerivs : nullptr);
  if (derivs) {
    // One call gives both the derivative of the map and, if wanted, the bent point.
    Trf map;
    if (m_bender.getBendingMapDeriv(source, &map, pnt)) return ERR_FAILURE;
    for (int i : {0, 1}) map.transformVector(sourceDerivs[i], derivs[i]);
  } else if (pnt && m_bender.mapPoint(source, pnt)) {
    return ERR_FAILURE;
  }
  if (mixedDeriv) evaluateMixedDeriv(uv, mixedDeriv);
  return ERR_SUCCESS;
}

// The mean of the two ways to differentiate the one partial derivative by the other parameter.
void BentSurfApproximatorHelper::evaluateMixedDeriv(double const* uv, double* mixedDeriv) const {
  // mixedDeriv must be zero on entry, as each direction adds half its central difference. If a
  // partial grows by 4e-6 between the two shifts, 500000 times that is 2, and 1 is added.
  constexpr double STEP = 1e-6, FACTOR = 500000;  // 1 / (2 STEP)
  for (int i : {0, 1}) {
    double before[2][3], after[2][3], shifted[2] = {uv[0], uv[1]};
    shifted[i] = uv[i] - STEP;
    (void)evaluateFcn(shifted, /*pnt=*/nullptr, before, /*mixedDeriv=*/nullptr);
    shifted[i] = uv[i] + STEP;
    (void)evaluateFcn(shifted, /*pnt=*/nullptr, after, /*mixedDeriv=*/nullptr);
    double mixed[3];
    vecLinCom(FACTOR, after[1 - i], -FACTOR, before[1 - i], mixed);
    vecLinCom(1, mixedDeriv, 0.5, mixed, mixedDeriv);
  }
}
