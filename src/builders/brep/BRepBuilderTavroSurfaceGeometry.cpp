#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "builders/brep/BRepBuilderSurfaceGeometry.h"
#include "surfaces/SimplifySurface.h"
#include "surfaces/Surface.h"
#include "surfaces/parameters/SurfParamTrf.h"

static char const A_SOURCE[] = "BRepBuilderTavroSurfaceGeometry";

A_CLASS_NO_FACTORY(BRepBuilderTavroSurfaceGeometry)

BRepBuilderTavroSurfaceGeometry::~BRepBuilderTavroSurfaceGeometry() = default;

void BRepBuilderTavroSurfaceGeometry::constructor_(Surface const& surface, SurfParamTrf const* trfToSurface) {
  m_pSurf = surface.copy(/*copyEnvelope=*/true);
  if (!m_pSurf)
    throw InternalException(getImplementationId(A_SOURCE),
                            "BRepBuilderTavroSurfaceGeometry constructor cannot copy input surface.");
  Envelope envelope;
  if (!m_pSurf->getEnvelope(&envelope)) setEnvelope(envelope);
  debugInformOfDiscontinuitiesIfAsked(m_pSurf.get());
  if (trfToSurface && !areCoEdgeCurvesDisabled()) {
    Owner<SurfParamTrf> copy = trfToSurface->copy();
    acquireSurfParamTrfOrigToTavro(&copy);
  }
}

bool BRepBuilderTavroSurfaceGeometry::isCoordPeriodic_(int uvIdx, double* period) const {
  if (!m_pSurf) return A_FAIL(false, 8, "Invalid input for BRepBuilderTavroSurfaceGeometry::isCoordPeriodic_().");
  double found = 0;
  bool const isPeriodic = m_pSurf->isParamCyclic(uvIdx, &found);
  if (isPeriodic && period) *period = found;
  return isPeriodic;
}
