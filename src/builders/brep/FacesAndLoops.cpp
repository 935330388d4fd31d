// Adds faces, loops and edges to the builder, and closes loops and faces.
#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "builders/brep/BRepBuilder.h"
#include "builders/brep/BRepBuilderEdgeGeometry.h"
#include "builders/brep/BRepBuilderSurfaceGeometry.h"
#include "builders/brep/BRepBuilderSwitches.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "surfaces/SimplifySurface.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "BRepBuilder";

// Imported surfaces bring their envelope with them.
static Owner<Surface> copyNurbsSurface(BRepBuilderNurbsSurfaceGeometry const& surfaceGeom) {
  if (DebugModes::BRBMapFacesToNurbsSurfaces.isSet() && !surfaceGeom.dbgGetNurbsSurface())
    A_WARN(8,
           "Expected BRepBuilderNurbsSurfaceGeometry to have a TempImportNurbsSurf when debug mode "
           "BRBMapFacesToNurbsSurfaces is enabled.");
  return surfaceGeom.getSurface()->copy(/*copyEnvelope=*/true);
}

BRepBuilderGeometryId BRepBuilder::addFace_(BRepBuilderSurfaceGeometry const& surfaceGeom, bool bFaceIsReversed) {
  Envelope const envelope = surfaceGeom.getEnvelope();
  bool hasEnvelope = envelope.isSet();
  if (!hasEnvelope) A_WARN(5, "No envelope for BRepBuilderTavroSurfaceGeometry; proceeding withtout it.");

  Owner<Surface> surface;
  TempImportNurbsSurf const* nurbsSurface = nullptr;
  switch (surfaceGeom.getSurfaceGeomType()) {
    case BRepBuilderSurfaceGeomType::TavroSurface:
      surface = static_cast<BRepBuilderTavroSurfaceGeometry const&>(surfaceGeom)
                    .getSurface()
                    ->copy(
                        /*copyEnvelope=*/false);
      if (surface && hasEnvelope) {
        hasEnvelope = !envelopeCoversAFullPeriod_(surface.get(), envelope);
        if (hasEnvelope) surface->updateEnvelopeForEnv(envelope);
      }
      break;
    case BRepBuilderSurfaceGeomType::NurbsSurface: {
      auto const& nurbsGeom = static_cast<BRepBuilderNurbsSurfaceGeometry const&>(surfaceGeom);
      surface = copyNurbsSurface(nurbsGeom);
      nurbsSurface = nurbsGeom.dbgGetNurbsSurface();
      break;
    }
    default:
      throw InternalException(getImplementationId(A_SOURCE),
                              "Unhandled BRepBuilderSurfaceGeomType in BRepBuilder::addFace_(); this function needs to "
                              "be updated.");
  }
  if (!surface)
    throw InternalException(getImplementationId(A_SOURCE), "BRepBuilder::addFace_() cannot copy its input surface.");

  FaceHist const hist(BrepBuilderFace, m_faceHistCounter++, -1);
  auto* const face = new Face(&hist, surface.release(), m_pGeom.get(), bFaceIsReversed);
  BRepBuilderGeometryId const faceId = getNextId_();
  m_idCorrespondence.associate(faceId, face);
  m_faceIdToActiveLoopIdMap[faceId] = BRepBuilderGeometryId();
  m_faceIdToPredefinedEnvelopeMap[faceId] = hasEnvelope;
  SurfParamTrf const* const trf = surfaceGeom.getSurfParamTrfOrigToTavro();
  if (trf && !areCoEdgeCurvesDisabled()) m_faceIdToSurfParamTrfMap[faceId] = trf->copy();
  if (nurbsSurface && DebugModes::BRBMapFacesToNurbsSurfaces.isSet())
    m_faceIdToNurbsSurfMap[faceId] = nurbsSurface->copy(/*copyEnvelope=*/true);
  return faceId;
}

BRepBuilderGeometryId BRepBuilder::addLoop_(BRepBuilderGeometryId faceId) {
  Face* const face = findFace(faceId);
  EdgeLoop* const loop = face ? face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false) : nullptr;
  if (!loop) throw InternalException(getImplementationId(A_SOURCE), "Null loop in BRepBuilder::addLoop_().");
  BRepBuilderGeometryId const loopId = getNextId_();
  m_idCorrespondence.associate(loopId, loop);
  m_faceIdToActiveLoopIdMap[faceId] = loopId;
  return loopId;
}

BRepBuilderGeometryId BRepBuilder::addEdge_(BRepBuilderEdgeGeometry const& edgeGeom) {
  EdgeHist const hist(BrepBuilderEdge, m_edgeHistCounter++, -1, -1);
  auto* const edge =
      new Edge(m_pGeom.get(), &hist, /*face0=*/nullptr, /*face1=*/nullptr, /*flip=*/false, /*is3DArc=*/false);
  BRepBuilderGeometryId const edgeId = getNextId_();
  m_idCorrespondence.associate(edgeId, edge);
  if (setBRepBuilderEdgeGeom_(edgeId, edgeGeom))
    throw InternalException(getImplementationId(A_SOURCE),
                            "BRepBuilder::addEdge_() cannot copy BRepBuilderEdgeGeometry.");
  return edgeId;
}

BRepBuilderGeometryId BRepBuilder::addCoEdge_(BRepBuilderGeometryId loopId, BRepBuilderGeometryId edgeId,
                                              bool bEdgeFlipped) {
  return addCoEdgeInternal_(getImplementationId(A_SOURCE), loopId, edgeId, bEdgeFlipped, /*coEdgeCurve=*/nullptr);
}

BRepBuilderGeometryId BRepBuilder::addCoEdge_(BRepBuilderGeometryId loopId, BRepBuilderGeometryId edgeId,
                                              bool bEdgeFlipped, SurfParamSpaceCurve const& coEdgeCurve) {
  return addCoEdgeInternal_(getImplementationId(A_SOURCE), loopId, edgeId, bEdgeFlipped, &coEdgeCurve);
}

void BRepBuilder::finishLoop_(BRepBuilderGeometryId loopId) {
  BRepBuilderGeometryId const faceId = getParentFaceId(loopId);
  if (faceId == BRepBuilderGeometryId())
    throw ArgumentException(getImplementationId(A_SOURCE), "loopId",
                            "Missing face for loop in BRepBuilder::finishLoop_().");
  m_faceIdToActiveLoopIdMap[faceId] = BRepBuilderGeometryId();
  findLoop(loopId)->updateEnvelope();
}

void BRepBuilder::finishFace_(BRepBuilderGeometryId faceId) {
  m_faceIdToActiveLoopIdMap.erase(faceId);
  bool changed = false;
  switch (shiftEdgeLoopsForPeriodicCoordinates(faceId, /*updateEnvelopes=*/true, &changed)) {
    case ERR_SUCCESS:
      findFace(faceId)->updateEnvelope(/*updateLoops=*/false);
      return;
    case ERR_ON_BOUNDARY:
      throw ArgumentException(getImplementationId(A_SOURCE), "faceId",
                              "Face covers a full period of a periodic coordinate.");
    default:
      throw InvalidOperationException(
          getImplementationId(A_SOURCE),
          "An internal error occurred while adjusting EdgeLoops for a periodic coordinate.");
  }
}

void BRepBuilder::setFaceMaterialId_(BRepBuilderGeometryId faceId, ElementId materialId) {
  findFace(faceId)->setRenderStyleId(materialId);
}
