#include "basalt/diagnostics/Reports.h"
#include "quilts/patches/QuiltPatch.h"

static char const A_SOURCE[] = "SurfaceQuilt";

Err QuiltPatch::createIsoParametricCurve(Owner<GCurve>& curve, Surface const* seed, int varIdx, double t0, double t1,
                                         double isoValue, bool* flipped) const {
  switch (m_patchType) {
    case SeedSurface:
      return createIsoCurveOnSurface(curve, seed, varIdx, t0, t1, isoValue, flipped);
    case ConstructedSurface:
    case PointSingularityWithBeltAndSurface:
      return createIsoCurveOnSurface(curve, m_oSurf.get(), varIdx, t0, t1, isoValue, flipped);
    case PointSingularityWithBeltOnly:
      createBeltPiece(curve, varIdx, t0, t1, flipped);
      return ERR_SUCCESS;
    default:
      return ERR_SUCCESS;  // such a patch has no curves
  }
}

Err QuiltPatch::createIsoCurveOnSurface(Owner<GCurve>& curve, Surface const* surface, int varIdx, double t0, double t1,
                                        double isoValue, bool* flipped) const {
  if (!surface) return A_FAIL(ERR_FAILURE, 8, "QuiltPatch::createIsoParametricCurve() - surface is not provided");
  int const surfIdx = toPatchIdx(varIdx);
  UV start, end;
  start[varIdx] = t0;
  end[varIdx] = t1;
  start[1 - varIdx] = end[1 - varIdx] = isoValue;
  start = toPatchUV(start);
  end = toPatchUV(end);
  bool const isReversed = start[surfIdx] > end[surfIdx];
  if (isReversed) std::swap(start, end);
  double const low = start[surfIdx], high = end[surfIdx], value = start[1 - surfIdx];
  Err const err =
      m_oAdapter ? m_oAdapter->createIsoparametricCurve(surface, surfIdx, low, high, value, &curve, /*exactOnly=*/false)
                 : surface->createIsoparametricCurve(surfIdx, low, high, value, &curve);
  if (err) return err;
  if (!curve) return ERR_FAILURE;
  if (flipped) *flipped = isReversed;
  if (isReversed) curve->flip();
  return ERR_SUCCESS;
}

// Makes nothing when the belt collapses along this parameter.
void QuiltPatch::createBeltPiece(Owner<GCurve>& curve, int varIdx, double t0, double t1, bool* flipped) const {
  if (m_uvFlipped || !m_oBeltCurve) return A_WARN(8, "Unexpected - inconsistently set patch");
  double const coef = varIdx == 0 ? m_coefU : m_coefV, shift = varIdx == 0 ? m_shiftU : m_shiftV;
  if (std::abs(coef) < DOUBLE_EPS) return;
  double const start = coef * t0 + shift, end = coef * t1 + shift;
  bool const isReversed = start >= end;
  double low = std::min(start, end), high = std::max(start, end);
  if (low < -DOUBLE_EPS) {
    A_WARN(8, "Should not be a case");
    low = 0;
  } else if (high > 1 + DOUBLE_EPS) {
    A_WARN(8, "Should not be a case");
    high = 1;
  }
  curve = m_oBeltCurve->copy();
  curve->boundCurve(m_oBeltCurve->rawParam(low), m_oBeltCurve->rawParam(high));
  if (isReversed) curve->flip();
  if (flipped) *flipped = isReversed;
}

Err QuiltPatch::createLinearParametricCurve(Owner<GCurve>& curve, Surface const* seed, int idx, double t0, double t1,
                                            double a, double b, double c) const {
  curve.reset();
  bool const isAlongU = std::abs(a) < DOUBLE_EPS, isAlongV = std::abs(b) < DOUBLE_EPS;
  if (isAlongU && isAlongV) return A_FAIL(ERR_FAILURE, 8, "Invalid line equation");
  if (isAlongU) return createIsoParametricCurve(curve, seed, 0, t0, t1, -c / b, /*flipped=*/nullptr);
  if (isAlongV) return createIsoParametricCurve(curve, seed, 1, t0, t1, -c / a, /*flipped=*/nullptr);

  if (!hasGeometry()) return ERR_SUCCESS;
  Surface const* const surface = m_patchType == SeedSurface ? seed : m_oSurf.get();
  if (!surface) return A_FAIL(ERR_FAILURE, 8, "Surface is not provided. Failing.");

  // The line in the surface's parameters, with 1 as the coefficient of v.
  double const ratio = m_uvFlipped ? b / a : a / b;
  double const surfA = m_coefV * ratio / m_coefU;
  double const surfC = m_coefV * c / (m_uvFlipped ? a : b) - m_shiftU * surfA - m_shiftV;
  int const surfIdx = toPatchIdx(idx);
  double const coef = surfIdx == 0 ? m_coefU : m_coefV, shift = surfIdx == 0 ? m_shiftU : m_shiftV;
  double const start = coef * t0 + shift, end = coef * t1 + shift;
  double const low = std::min(start, end), high = std::max(start, end);
  Err const err = m_oAdapter
                      ? m_oAdapter->createLinearParametricCurve(surface, surfIdx, low, high, surfA, 1, surfC, &curve,
                                                                /*exactOnly=*/false)
                      : surface->createLinearParametricCurve(surfIdx, low, high, surfA, 1, surfC, &curve);
  if (end < start && curve) curve->flip();
  return err;
}
