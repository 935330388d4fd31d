#include "basalt/diagnostics/Reports.h"
#include "builders/brep/BRepBuilder.h"
#include "builders/brep/BRepBuilderSurfaceGeometry.h"
#include "builders/brep/BRepBuilderSwitches.h"
#include "surfaces/SimplifySurface.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/nurbs/NurbsSurfaceData.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/parameters/SurfParamTrf.h"

static char const A_SOURCE[] = "BRepBuilderNurbsSurfaceGeometry";

A_CLASS_NO_FACTORY(BRepBuilderNurbsSurfaceGeometry)

BRepBuilderNurbsSurfaceGeometry::~BRepBuilderNurbsSurfaceGeometry() = default;

// A surface that a face can have. Without such a map the transform is empty.
static Owner<Surface> convertForFace(TempImportNurbsSurf const& imported, Owner<SurfParamTrf>* trf) {
  Owner<Surface> result = simplifySurface(imported, /*setEnvelope=*/true, trf);
  if (!result) result = imported.convertToHermiteSurf(trf, /*reparameterize=*/true);
  return result;
}

void BRepBuilderNurbsSurfaceGeometry::constructor_(FunctionId const& id, NurbsSurfaceData& data,
                                                   Envelope const* envelope) {
  Owner<TempImportNurbsSurf> const imported = TempImportNurbsSurf::create(data);
  if (!imported)
    throw InternalException(id, "BRepBuilderNurbsSurfaceGeometry::constructor_() cannot initialize its data.");

  bool const isEnvelopeUsed =
      envelope && envelope->isSet() && !BRepBuilder::envelopeCoversAFullPeriod(imported.get(), *envelope);
  if (isEnvelopeUsed) imported->updateEnvelopeForEnv(*envelope);
  if (DebugModes::BRBMapFacesToNurbsSurfaces.isSet()) m_pNurbsSurf = imported->copy(/*copyEnvelope=*/true);
  debugInformOfDiscontinuitiesIfAsked(imported.get());

  Owner<SurfParamTrf> trfToResult;
  m_pSurf = convertForFace(*imported, &trfToResult);
  if (!m_pSurf)
    throw InvalidOperationException(
        id, "The Nurbs surface could not be converted for Tavro. It may have C2-discontinuities or be too large.");

  Envelope ofResult;
  bool isEnvelopeKept = isEnvelopeUsed && !m_pSurf->getEnvelope(&ofResult);
  // Imported surfaces never call themselves periodic, so a full period only shows now.
  if (isEnvelopeKept && BRepBuilder::envelopeCoversAFullPeriod(m_pSurf.get(), ofResult)) {
    m_pSurf->unsetEnvelope();
    isEnvelopeKept = false;
  }
  if (isEnvelopeKept)
    setEnvelope(ofResult);
  else
    A_WARN(5, "Surface simplification was not able to maintain a surface envelope. We will proceed without one.");

  Owner<SurfParamTrf> trf = SurfParamTrf::createIdentity();
  if (trf && trfToResult && !trf->appendSurfParamTrf(*trfToResult)) acquireSurfParamTrfOrigToTavro(&trf);
}

bool BRepBuilderNurbsSurfaceGeometry::isCoordPeriodic_(int uvIdx, double* period) const {
  return m_pSurf->isParamCyclic(uvIdx, period);
}
