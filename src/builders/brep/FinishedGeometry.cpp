// Makes a valid body of what the builder has gathered.
#include "basalt/diagnostics/Reports.h"
#include "builders/brep/BRepBuilder.h"
#include "builders/brep/BRepBuilderEdgeGeometry.h"
#include "geomops/shells/GeometryServices.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationInfo.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "BRepBuilder";

namespace {

// Silent, with every check off.
struct BuilderValidationOptions : AdvancedGeomValidationOptions {};

}

static GeomValidationType convertBRepTypeToGeomValidationType(BRepType::Enum geomType) {
  switch (geomType) {
    case BRepType::OpenShell:
      return GVT_OPEN_SHELL;
    case BRepType::Solid:
      return GVT_SOLID;
    case BRepType::Void:
      return GVT_VOID;
  }
  return A_FAIL(GVT_OPEN_SHELL, 8,
                "Unexpected BRepType in convertBRepTypeToGeomValidationType - this function should be updated.");
}

static void setFacesTwoSidedFlags(Geometry* geom, bool twoSidedGeometry, bool twoSidedGraphics) {
  for (ActiveFaceIter it(geom); !it.isDone(); it.increment()) {
    it.data()->setFlag(GF_TWO_SIDED, twoSidedGeometry);
    it.data()->setFlag(GF_TWO_SIDED_IN_GRAPHICS, twoSidedGraphics);
  }
}

BRepBuilderOutcome::Enum BRepBuilder::finish_() {
  if (!m_pGeom || refineEdges_()) {
    m_state = BRepBuilderState::InvalidState;
    return BRepBuilderOutcome::Failure;
  }
  if (setEdge3DArcFlags_()) {
    discardGeometry();
    return BRepBuilderOutcome::Failure;
  }
  hideEdgesBetweenTangentFaces(m_pGeom.get(), /*edgeTags=*/nullptr, TENTH_DEGREE);
  if (m_geomType == BRepType::OpenShell)
    setFacesTwoSidedFlags(m_pGeom.get(), /*twoSidedGeometry=*/false, /*twoSidedGraphics=*/true);

  BuilderValidationOptions options;
  options.setGeomValidationType(convertBRepTypeToGeomValidationType(m_geomType));
  options.setToValidateStrictly();
  options.setAllowBorderlineIntersections(m_allowBorderlineEdgeLoopIntersections);
  options.setCheckForShortEdges(!m_allowShortEdges);
  options.setAllowDegenerateEdges(m_allowDegenerateEdges);
  GeomValidationInfo info;
  if (m_pGeom->validate(options, &info)) {
    m_state = BRepBuilderState::Completed;
    return BRepBuilderOutcome::Success;
  }
  AString reason;
  if (info.getErrorMessage(reason) || reason.isEmpty()) reason = "Could not retrieve a specific error message.";
  A_WARN(5, "Invalid output geometry for BRepBuilder. %s", reason.c_str());
  discardGeometry();
  return BRepBuilderOutcome::Failure;
}

bool BRepBuilder::validateEdge_(Edge const* edge, GeomValidationInfo* validationInfo) const {
  BuilderValidationOptions options;
  options.setAllowBorderlineIntersections(true);
  options.setCheckEdgeTessellation(true);
  options.setAllowDegenerateEdges(m_allowDegenerateEdges);
  return edge->validate(m_tessEpsCntrl, options, validationInfo);
}

// Arcs

Err BRepBuilder::compute3DArcFlag_(Edge const* edge, BRepBuilderEdgeGeometry const& edgeGeom, bool* is3DArc) const {
  *is3DArc = false;
  if (!m_pGeom)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "BRepBuilder::compute3DArcFlag_() called for an invalid BRepBuilder (null geometry).");
  switch (edgeGeom.getEdgeGeomType()) {
    case BRepBuilderEdgeGeomType::LinearEdgeEndPnts3D:
    case BRepBuilderEdgeGeomType::GenericCurveEdge:
      return ERR_SUCCESS;
    case BRepBuilderEdgeGeomType::ArcEdge:
      if (edge->numPnts() < 2)
        return A_FAIL(ERR_FAILURE, 8, "Invalid edge for BRepBuilder::compute3DArcFlag_() - too few EdgePnts.");
      *is3DArc = edge->numPnts() > 2;
      return ERR_SUCCESS;
  }
  return A_FAIL(ERR_FAILURE, 8,
                "Unhandled BRepBuilderEdgeGeomType in BRepBuilder::compute3DArcFlag_(); this function needs to be "
                "updated.");
}

Err BRepBuilder::setEdge3DArcFlags_() {
  if (!m_pGeom)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "BRepBuilder::setEdge3DArcFlags_() called for an invalid BRepBuilder (null geometry).");
  auto const giveUp = [&](char const* reason) {
    A_WARN(8, "%s", reason);
    emptyGeometry();
    return ERR_FAILURE;
  };
  for (ActiveFaceIter face(m_pGeom.get()); !face.isDone(); face.increment()) {
    for (EdgeLoopIter it(face.data()); !it.isDone(); it.increment()) {
      Edge* const edge = it.data();
      BRepBuilderGeometryId const edgeId = m_idCorrespondence.find(edge);
      if (edgeId == BRepBuilderGeometryId())
        return giveUp("BRepBuilder could not find an edge's id in its internal map.");
      BRepBuilderEdgeGeometry const* const edgeGeom = getBRepBuilderEdgeGeom_(edgeId);
      if (!edgeGeom) return giveUp("Null BRepBuilderEdgeGeometry in BRepBuilder.");
      bool is3DArc = false;
      if (compute3DArcFlag(edge, *edgeGeom, &is3DArc))
        A_WARN(8,
               "computeIs3DArcFlag failed - setting edge's 3D arc flag to false and proceeding. This may cause "
               "downstream problems.");
      edge->set3DArc(is3DArc);
    }
  }
  return ERR_SUCCESS;
}

// Removal

Err BRepBuilder::removeFaceFromCompletedGeometry_(Face* face) {
  if (!m_pGeom) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for BRepBuilder::removeFaceFromCompletedGeometry_.");
  if (!face->isActive()) return ERR_SUCCESS;

  // The loops go with the face, and so do the edges that no other face uses.
  Arr<Edge*> edges;
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) edges.append(it.data());
  for (Edge* edge : edges) {
    if (edge->getOtherFace(face))
      m_coEdgeUVCurveMap.erase({edge, edge->getSide(face)});
    else
      forgetEdge(edge);
  }
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) m_idCorrespondence.forgetNode(loop);

  crs::Set<Edge*> swappedEdges;
  m_pGeom->removeFace(face, /*makeInactive=*/true, &swappedEdges);
  for (Edge* edge : swappedEdges) {
    auto const entry = m_coEdgeUVCurveMap.find({edge, 1});
    if (entry == m_coEdgeUVCurveMap.end()) continue;
    Owner<SurfParamSpaceCurve> curve = std::move(entry->second);
    m_coEdgeUVCurveMap.erase({edge, 1});
    m_coEdgeUVCurveMap[{edge, 0}] = std::move(curve);
  }
  m_removedSomeFaces = true;
  m_geomType = BRepType::OpenShell;
  return ERR_SUCCESS;
}

Err BRepBuilder::removeEdgeFromCompletedGeometry_(Edge* edge) {
  // Both at once: with its last face the edge goes, and before that it changes sides.
  for (Face* face : {edge->getFace(0), edge->getFace(1)})
    if (face && face->isActive() && removeFaceFromCompletedGeometry(face)) return ERR_TOPOLOGY;
  return ERR_SUCCESS;
}
