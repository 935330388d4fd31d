// What offset surfaces answer from their basis surface, which has the same parameters.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/SurfaceOffsetOptions.h"
#include "surfaces/offset/OffsetSurf.h"

static char const A_SOURCE[] = "OffsetSurf";

bool OffsetSurf::isParamCyclic(int index, double* period) const {
  if (!isConstructed()) return A_FAIL(false, 5, "Invalid offset surface");
  return m_pBasisSurface->isParamCyclic(index, period);
}

bool OffsetSurf::isParallelToVec(double const* vec) const {
  if (!isConstructed()) return A_FAIL(false, 5, "Invalid offset surface");
  return m_pBasisSurface->isParallelToVec(vec);
}

Err OffsetSurf::mayHaveConvexities(bool* may) const {
  if (!isConstructed()) return A_FAIL(ERR_FAILURE, 5, "Invalid offset surface");
  return m_pBasisSurface->mayHaveConvexities(may);
}

Err OffsetSurf::mayHaveConcavities(bool flip, bool* may) const {
  if (!isConstructed()) return A_FAIL(ERR_FAILURE, 5, "Invalid offset surface");
  return m_pBasisSurface->mayHaveConcavities(flip == isOrientationSameAsBasisSurface(), may);
}

Err OffsetSurf::getWorkingCorners(double (*corners)[2]) const {
  if (!isConstructed() || !corners)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for OffsetSurf::getWorkingCorners.");
  Envelope::unsetCorners(corners);
  return m_pBasisSurface->getWorkingCorners(corners);
}

// Neither the basis nor the distance would have been accepted.
Err OffsetSurf::findSingularities(bool* found, Arr<UV>* pnts, bool) const {
  if (!isConstructed()) return A_FAIL(ERR_FAILURE, 5, "Invalid offset surface");
  if (found) *found = false;
  if (pnts) pnts->clear();
  return ERR_SUCCESS;
}

Err OffsetSurf::isIsoparametricCurveLinear(int, double, bool* linear) const {
  if (linear) *linear = false;
  return isConstructed() ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Invalid offset surface");
}

// The offset stretches lengths by 1 - distance x curvature, and with them the heights of chords.
Err OffsetSurf::getMeshStep(double tolerance, double maxAngle, bool useTessGrid, bool gridMode, double* steps,
                            bool* straight) const {
  if (!isConstructed()) return A_FAIL(ERR_FAILURE, 5, "Invalid offset surface");
  double const stretch = 1 - m_distance * (m_distance >= 0 ? m_minCurvatureBS : m_maxCurvatureBS);
  if (!(stretch >= DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Unexpected - constructor should have checked this");
  return m_pBasisSurface->getMeshStep(tolerance / stretch, maxAngle, useTessGrid, gridMode, steps, straight);
}

// Over the unit square, the range of the basis surface's profiles.
Err OffsetSurf::getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const {
  if (bound) *bound = 0;
  if (!isConstructed()) return A_FAIL(ERR_FAILURE, 5, "Invalid offset surface");
  if (!bound) return ERR_FAILURE;
  Owner<GCurve> isoline;
  Err const err = createIsoparametricCurve(1 - fixedIndex, 0, 1, value, &isoline);
  if (err) return err == ERR_SINGULAR ? ERR_SUCCESS : ERR_FAILURE;
  *bound = isoline->getDerivBound(order);
  return ERR_SUCCESS;
}

Err OffsetSurf::projectPntToSurf_(double const* pnt, double* uv, double* dist) const {
  if (dist) *dist = 0;
  if (!isConstructed()) return A_FAIL(ERR_FAILURE, 5, "Invalid offset surface");
  if (!pnt || !uv) return A_FAIL(ERR_FAILURE, 5, "Invalid input");
  if (m_pBasisSurface->projectPntToSurf(pnt, uv)) return ERR_FAILURE;
  double foot[3];
  if (dist) evaluate(uv, foot);
  if (dist) *dist = vecDist(pnt, foot);
  return ERR_SUCCESS;
}

Err OffsetSurf::projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const* guessUV) const {
  if (!isConstructed()) return A_FAIL(ERR_FAILURE, 5, "Invalid offset surface");
  if (guessUV && !projectPntToSurfByNewton(pnt, guessUV, uv, dist)) return ERR_SUCCESS;
  return projectPntToSurf(pnt, uv, dist);
}

Err OffsetSurf::transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) {
  if (!isConstructed()) return A_FAIL(ERR_FAILURE, 5, "Invalid offset surface");
  if (!conformal) return A_FAIL(ERR_NOT_APPLICABLE, 5, "Non conformal transformation");
  if (!(scale > DOUBLE_EPS)) return A_FAIL(ERR_NOT_APPLICABLE, 5, "Invalid scale");
  bool const hadBasisOrientation = isOrientationSameAsBasisSurface();
  if (Err const err = m_pBasisSurface->transformWithHints(trf, conformal, mirrors, scale, trfUV)) return err;
  m_distance *= scale;
  m_maxCurvatureBS /= scale;
  m_minCurvatureBS /= scale;
  if (isOrientationSameAsBasisSurface() != hadBasisOrientation) reverseOrientation();
  releaseTessGrid();
  return ERR_SUCCESS;
}

Owner<Surface> OffsetSurf::offset(double distance, SurfaceOffsetOptions const* options, Err* err, bool* hasMap,
                                  TrfUV* trf) const {
  if (err) *err = ERR_FAILURE;
  if (hasMap) *hasMap = false;
  if (trf) trf->identity();
  if (!isConstructed() || (hasMap != nullptr) != (trf != nullptr))
    return A_FAIL(nullptr, 8, "Invalid input for OffsetSurf::offset.");
  Owner<OffsetSurf> result = copy(options ? options->getSetEnvelope() : SurfaceOffsetOptions().getSetEnvelope());
  if (!result) return A_FAIL(nullptr, 5, "Invalid copy of offset surface");
  if (std::abs(distance) > DOUBLE_EPS) {
    result->m_distance += isOrientationSameAsBasisSurface() ? distance : -distance;
    if (!isDistanceValid(result->m_distance)) return A_FAIL(nullptr, 5, "New offset distance is not valid.");
  }
  if (err) *err = ERR_SUCCESS;
  if (hasMap) *hasMap = true;
  return result;
}

Err offsetSurfacesAreCoincident(OffsetSurf const* pSurf1, OffsetSurf const* pSurf2, bool* pCoincident, Trf const* pTrf,
                                bool* pFoundTransform, TrfUV* pTrfUV2ToUV1, bool* pOrientationsAgree,
                                TessEpsCntrl const* pTessEps, bool* pExactlyCoincident) {
  for (bool* flag : {pCoincident, pFoundTransform, pOrientationsAgree, pExactlyCoincident})
    if (flag) *flag = false;
  if (pTrfUV2ToUV1) pTrfUV2ToUV1->identity();
  if (!pSurf1 || !pSurf2 || !pSurf1->isConstructed() || !pSurf2->isConstructed() || !pCoincident)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for offsetSurfacesAreCoincident.");

  bool basesAgree = false;
  if (!surfacesAreCoincident(pSurf1->getBasisSurface(), pSurf2->getBasisSurface(), pTrf, pFoundTransform, pTrfUV2ToUV1,
                             &basesAgree, pTessEps, pExactlyCoincident))
    return ERR_SUCCESS;
  double const distance2 = basesAgree ? pSurf2->m_distance : -pSurf2->m_distance;
  if (std::abs(pSurf1->m_distance - distance2) > (pTessEps ? pTessEps->getVertexEps() : DOUBLE_EPS)) return ERR_SUCCESS;
  *pCoincident = true;
  bool const areBothLikeTheirBasis =
      pSurf1->isOrientationSameAsBasisSurface() == pSurf2->isOrientationSameAsBasisSurface();
  if (pOrientationsAgree) *pOrientationsAgree = basesAgree == areBothLikeTheirBasis;
  return ERR_SUCCESS;
}
