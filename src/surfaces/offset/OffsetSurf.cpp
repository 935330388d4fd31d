#include "surfaces/offset/OffsetSurf.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "OffsetSurf";

A_CLASS(OffsetSurf, ADDTable{8,
                             2,
                             {A_FIELD(OffsetSurf, m_pBasisSurface), A_FIELD(OffsetSurf, m_distance),
                              A_FIELD(OffsetSurf, m_maxCurvatureBS), A_FIELD(OffsetSurf, m_minCurvatureBS),
                              A_FIELD(OffsetSurf, m_constructedOK)},
                             {{1, upgradeOffsetSurfEnvelope}}})

// Once the two surfaces could have different envelopes.
void OffsetSurf::upgradeOffsetSurfEnvelope(void* object) {
  auto* const surface = static_cast<OffsetSurf*>(object);
  if (!surface) return A_WARN(8, "Invalid OffsetSurf in upgradeOffsetSurfEnvelope.");
  if (!surface->m_pBasisSurface) return A_WARN(8, "Invalid basis surface in upgradeOffsetSurfEnvelope.");
  Envelope envelope;
  if (surface->getEnvelope(&envelope) && surface->m_pBasisSurface->getEnvelope(&envelope)) return;
  surface->setEnvelope(envelope);
}

namespace {

bool isAValidBasisSurfaceForOffsetSurf(Surface const& basis) {
  if (basis.surfaceType() != SURF_TYPE_RULEDSURF) return false;
  auto const* const ruled = surfaceCast<RuledSurf>(&basis);
  if (!ruled || !RuledSurf::isValidRuledSurfGeomType(ruled->getGeomType()))
    return A_FAIL(false, 5, "Basis surface is not a valid ruled surface");
  for (int i = 0; i < 2; ++i)
    if (GCurve const* profile = ruled->getProfileCurve(i); profile && !profile->isC3Continuous()) return false;
  bool hasSingularPnts = false;
  if (ruled->findSingularities(&hasSingularPnts) || hasSingularPnts)
    return A_FAIL(false, 5, "Basis surface has singular points");
  return true;
}

// Over the envelope, or else the whole domain.
Err computeMinMaxCurvatures(Surface const& basis, double* minCurvature, double* maxCurvature) {
  constexpr double CHORD_TOL = 0.08333333333333333;  // an inch
  constexpr int MAX_SAMPLES = 100;
  double steps[2], corners[2][2];
  if (basis.getMeshStep(CHORD_TOL, TWO_PI, /*useTessGrid=*/true, /*gridMode=*/false, steps))
    return A_FAIL(ERR_FAILURE, 8, "Failure in getting mesh step of the surface");
  if (!(steps[0] >= DOUBLE_EPS && steps[1] >= DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 8, "Invalid uv step size");
  if (basis.getEnvelopeCorners(corners) && basis.getWorkingCorners(corners))
    return A_FAIL(ERR_FAILURE, 8, "Failed to get the valid corners in computeMinMaxCurvatures.");

  int counts[2];
  for (int i = 0; i < 2; ++i)
    counts[i] = int(std::clamp(std::trunc((corners[1][i] - corners[0][i]) / steps[i]) + 1, 2.0, double(MAX_SAMPLES)));
  *minCurvature = UNSET_DOUBLE;
  *maxCurvature = -UNSET_DOUBLE;
  for (int i = 0; i < counts[0]; ++i)
    for (int j = 0; j < counts[1]; ++j) {
      UV const uv(std::lerp(corners[0][0], corners[1][0], double(i) / (counts[0] - 1)),
                  std::lerp(corners[0][1], corners[1][1], double(j) / (counts[1] - 1)));
      double curvatures[2];
      if (computePrincipalCurvatures(&basis, uv, curvatures))
        return A_FAIL(ERR_FAILURE, 5, "Error in computing principal curvatures of the basis surface");
      *minCurvature = std::min({*minCurvature, curvatures[0], curvatures[1]});
      *maxCurvature = std::max({*maxCurvature, curvatures[0], curvatures[1]});
    }
  return ERR_SUCCESS;
}

bool reachesRadius(double distance, double minCurvature, double maxCurvature) {
  return !(distance * (distance > 0 ? maxCurvature : minCurvature) < 0.999999999);
}

}

bool offsetFolds(Surface const& basis, double distance) {
  bool hasSingularPnts = true;
  double minCurvature = 0, maxCurvature = 0;
  return !basis.findSingularities(&hasSingularPnts) && !hasSingularPnts &&
         !computeMinMaxCurvatures(basis, &minCurvature, &maxCurvature) &&
         reachesRadius(distance, minCurvature, maxCurvature);
}

OffsetSurf::OffsetSurf(Surface const* basis, double distance, bool copyEnvelope, bool* constructedOK)
    : m_distance(distance) {
  if (constructedOK) *constructedOK = false;
  if (!basis)
    A_WARN(8, "Input basis surface is NULL");
  else if (!isAValidBasisSurfaceForOffsetSurf(*basis))
    return;
  else if (computeMinMaxCurvatures(*basis, &m_minCurvatureBS, &m_maxCurvatureBS))
    A_WARN(5, "Failure in computeMinMaxCurvatures");
  else
    construct(*basis, copyEnvelope, constructedOK);
}

OffsetSurf::OffsetSurf(Surface const* basis, double distance, double maxCurvature, double minCurvature,
                       bool copyEnvelope, bool* constructedOK)
    : m_distance(distance), m_maxCurvatureBS(maxCurvature), m_minCurvatureBS(minCurvature) {
  if (constructedOK) *constructedOK = false;
  if (basis)
    construct(*basis, copyEnvelope, constructedOK);
  else
    A_WARN(5, "Input basis surface is NULL");
}

void OffsetSurf::construct(Surface const& basis, bool copyEnvelope, bool* constructedOK) {
  if (!isDistanceValid(m_distance)) return A_WARN(5, "offset distance is more than radius of curvature at some point");
  if (setBasisSurfaceAndEnvelope(basis, copyEnvelope))
    return A_WARN(5, "Failed to set basis surface and envelop for OffsetSurf.");
  m_orientFlag = m_pBasisSurface->getOrientFlag();
  m_constructedOK = true;
  if (constructedOK) *constructedOK = true;
}

bool OffsetSurf::isDistanceValid(double distance) const {
  return !reachesRadius(distance, m_minCurvatureBS, m_maxCurvatureBS);
}

Err OffsetSurf::setBasisSurfaceAndEnvelope(Surface const& basis, bool copyEnvelope) {
  m_pBasisSurface = basis.copy(copyEnvelope);
  if (!m_pBasisSurface) return A_FAIL(ERR_FAILURE, 5, "Basis surface copy is NULL");
  Envelope envelope;
  if (copyEnvelope && !m_pBasisSurface->getEnvelope(&envelope)) setEnvelope(envelope);
  return ERR_SUCCESS;
}

Owner<OffsetSurf> OffsetSurf::copy(bool copyEnvelope) const {
  return Owner<OffsetSurf>(static_cast<OffsetSurf*>(copyVirtual(copyEnvelope)));
}
Surface* OffsetSurf::copyVirtual() const { return copyVirtual(true); }

Surface* OffsetSurf::copyVirtual(bool copyEnvelope) const {
  if (!isConstructed()) return A_FAIL(nullptr, 5, "Invalid offset surface");
  bool isOK = false;
  Owner<OffsetSurf> result(
      new OffsetSurf(m_pBasisSurface.get(), m_distance, m_maxCurvatureBS, m_minCurvatureBS, copyEnvelope, &isOK));
  if (!isOK) return nullptr;
  result->m_orientFlag = m_orientFlag;
  return result.release();
}

void OffsetSurf::unsetEnvelope() {
  if (!m_pBasisSurface) return A_WARN(8, "Invalid surface in OffsetSurf::unsetEnvelope");
  m_pBasisSurface->unsetEnvelope();
  Surface::unsetEnvelope();
}

void OffsetSurf::updateEnvelopeForPnt(double const* uv) {
  if (!m_pBasisSurface) return A_WARN(8, "Invalid surface in OffsetSurf::updateEnvelopeForPnt");
  m_pBasisSurface->updateEnvelopeForPnt(uv);
  Surface::updateEnvelopeForPnt(uv);
}

void OffsetSurf::updateEnvelopeForEnv(Envelope const& env) {
  if (!m_pBasisSurface) return A_WARN(8, "Invalid surface in OffsetSurf::updateEnvelopeForEnv");
  m_pBasisSurface->updateEnvelopeForEnv(env);
  Surface::updateEnvelopeForEnv(env);
}

void OffsetSurf::dump(ADumpContext& context) const {
  context.printf("Surface type = OffsetSurf:\n");
  if (!isConstructed()) return A_WARN(5, "Invalid offset surface");
  context.printf("Basis surface:\n");
  m_pBasisSurface->dump(context);
  context.printf("\nOffset distance = %lf\n", m_distance);
  Surface::dump(context);
}

SurfaceType OffsetSurf::surfaceType() const {
  if (!isConstructed()) return A_FAIL(SURF_TYPE_BASE, 5, "Invalid offset surface");
  return SURF_TYPE_OFFSETSURF;
}
