// Repairs edges on which the faces don't agree, or which have too few points.
#include <climits>

#include "basalt/diagnostics/Reports.h"
#include "builders/brep/BRepBuilder.h"
#include "builders/brep/BRepBuilderEdgeGeometry.h"
#include "builders/brep/EdgeByItsFaces.h"
#include "geomops/shells/GeometryServices.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationInfo.h"

static char const A_SOURCE[] = "BRepBuilder";

Err BRepBuilder::refineEdges_() {
  if (!m_pGeom)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "BRepBuilder::refineEdges_() called for an invalid BRepBuilder (null geometry).");

  // By id: a removal may delete edges that are still to come.
  Arr<BRepBuilderGeometryId> edgeIds;
  for (Edge const* edge : m_edgesWithGeometry) edgeIds.append(m_idCorrespondence.find(edge));
  crs::Set<Face*, CompareGNodesByTags> facesToUpdate;
  for (BRepBuilderGeometryId const edgeId : edgeIds) {
    Edge* const edge = findEdge(edgeId);
    if (!edge || !edge->isActive()) continue;
    GeomValidationInfo info;
    if (validateEdge(edge, &info)) continue;
    if (!retessellateEdge(edge, info)) {
      for (int const side : {0, 1})
        if (Face* const face = edge->getFace(side)) facesToUpdate.insert(face);
      continue;
    }
    if (!m_allowRemovalOfProblematicFaces) return ERR_FAILURE;
    if (removeEdgeFromCompletedGeometry(edge)) return ERR_TOPOLOGY;
  }

  for (Face* face : facesToUpdate) {
    if (face->isActive())
      face->updateEnvelope(/*updateLoops=*/true);
    else if (!m_allowRemovalOfProblematicFaces)
      return A_FAIL(ERR_TOPOLOGY, 8, "BRepBuilder::refineEdges_(): an inactive face was encountered unexpectedly.");
  }
  return m_removedSomeFaces && geomIsEmpty(m_pGeom.get()) ? ERR_FAILURE : ERR_SUCCESS;
}

// How many points bring the deviation that was found below the tolerance; 0: no number will do.
static int computeNewNumPnts(Edge const& edge, GeomValidationInfo const& info) {
  Arr<double> const& vals = info.getDoubleVals();
  if (vals.size() != 2)
    return A_FAIL(0, 8,
                  "BRepBuilder::retessellateEdge_() expected GeomValidationInfo to have two doubles for type "
                  "GVI_EDGE_TESSELLATION_TOO_COARSE.");
  double const deviation = vals[0], tol = vals[1];
  if (!(deviation > DOUBLE_EPS && tol > DOUBLE_EPS && deviation > tol))
    return A_FAIL(0, 8,
                  "BRepBuilder::retessellateEdge_(): unexpected values in GeomValidationInfo for type "
                  "GVI_EDGE_TESSELLATION_TOO_COARSE.");
  double const ratio = deviation / tol;
  if (ratio <= 1 || almostEqual(ratio, 1.0)) return 0;

  // A chord of half the length leaves a quarter of the deviation; a fifth more points make sure.
  double const newNumPnts = std::ceil(edge.numPnts() * 1.2 * std::sqrt(ratio));
  if (newNumPnts <= edge.numPnts() || newNumPnts > INT_MAX)
    return A_FAIL(0, 8, "Inconsistency in BRepBuilder::retessellateEdge_(): newNumEPs <= currentNumEPs.");
  return static_cast<int>(newNumPnts);
}

bool BRepBuilder::followsItsCurve(Edge const* edge) const {
  auto const entry = m_edgeIdToEdgeGeomMap.find(m_idCorrespondence.find(edge));
  if (entry == m_edgeIdToEdgeGeomMap.end() || !entry->second) return true;
  bool isAccurate = false;
  return !checkEdgeCurveAccuracy(entry->second->getGCurve(), edge, /*faceIdx=*/-1, &isAccurate) && isAccurate;
}

Err BRepBuilder::retessellateEdge_(Edge* edge, GeomValidationInfo const& validationInfo) const {
  if (!m_pGeom)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "BRepBuilder::retessellateEdge_() called for an invalid BRepBuilder (null geometry).");
  bool const is3DArc = edge->is3DArc(), isTwoSided = !edge->isSingleSided(/*face=*/nullptr);
  GeomValidationInfo info = validationInfo;
  if (isTwoSided) {
    Arr<EdgePnt> original;
    edge->getEdgePnts(&original);
    bool isRefined = !refineEdgeByIntersectingFaces(m_pGeom.get(), edge, m_geomType);
    if (isRefined && !followsItsCurve(edge)) {  // faces on almost one surface meet anywhere
      edge->setEdgePnts(original, /*updateEnvelopes=*/false);
      edge->set3DArc(is3DArc);
      isRefined = false;
    }
    if (isRefined && validateEdge(edge, &info)) return ERR_SUCCESS;
    if (info.getGeomValidationInfoType() == GVI_FACES_DO_NOT_COINCIDE_AT_EDGEPNT) {
      if (isRefined)
        A_WARN(5,
               "refineEdgeByIntersectingFaces resulted in some inaccurate EdgePnts. We should try to enhance that "
               "function to avoid this problem.");
      if (refineEdgePnts(edge) || !followsItsCurve(edge)) return ERR_FAILURE;
      if (validateEdge(edge, &info)) return ERR_SUCCESS;
    }
  }
  if (info.getGeomValidationInfoType() != GVI_EDGE_TESSELLATION_TOO_COARSE) return ERR_FAILURE;

  int const newNumPnts = computeNewNumPnts(*edge, info);
  if (newNumPnts == 0) return ERR_FAILURE;
  if (Err const err = setEdgePntsFromCurves(edge, newNumPnts, is3DArc)) return err;
  if (validateEdge(edge, &info)) return ERR_SUCCESS;
  if (!isTwoSided || info.getGeomValidationInfoType() != GVI_FACES_DO_NOT_COINCIDE_AT_EDGEPNT) return ERR_FAILURE;
  return !refineEdgePnts(edge) && followsItsCurve(edge) && validateEdge(edge, &info) ? ERR_SUCCESS : ERR_FAILURE;
}

Err BRepBuilder::setEdgePntsFromCurves(Edge* edge, int numPnts, bool is3DArc) const {
  int const side = edge->getFace(0) ? 0 : 1;
  if (!edge->getFace(side))
    return A_FAIL(ERR_FAILURE, 8, "Invalid edge (no faces) in BRepBuilder::retessellateEdge_().");
  auto const findCoEdgeCurve = [&](int faceIdx) {
    auto const entry = m_coEdgeUVCurveMap.find({edge, faceIdx});
    return entry == m_coEdgeUVCurveMap.end() ? nullptr : entry->second.get();
  };
  BRepBuilderGeometryId const edgeId = m_idCorrespondence.find(edge);
  if (edgeId == BRepBuilderGeometryId())
    return A_FAIL(ERR_FAILURE, 8, "BRepBuilder could not find an edge's id in its internal map.");
  BRepBuilderEdgeGeometry const* const edgeGeom = getBRepBuilderEdgeGeom_(edgeId);
  if (!edgeGeom)
    return A_FAIL(ERR_FAILURE, 8, "Inconsistencyin BRepBuilder::retessellateEdge_(): null BRepBuilderEdgeGeometry.");

  Arr<UV> uvs;
  if (SurfParamSpaceCurve const* const coEdgeCurve = findCoEdgeCurve(side)) {
    if (computeCoEdgeUVsFromUVCurve(edge, side, edgeGeom->getGCurve(), coEdgeCurve, numPnts, &uvs)) return ERR_FAILURE;
  } else {
    uvs.resize(numPnts);
    uvs.front() = UV(edge->getPnt(0)[side]);
    uvs.back() = UV(edge->getPnt(edge->numPnts() - 1)[side]);
    if (projectBetweenEnds(*edge->getFace(side)->getSurface(), *edgeGeom->getGCurve(), &uvs)) return ERR_FAILURE;
  }
  if (uvs.size() < 2) return A_FAIL(ERR_FAILURE, 8, "Invalid number of points in BRepBuilder::retessellateEdge_.");
  Arr<EdgePnt> pnts(uvs.size());
  for (int i = 0; i < uvs.size(); ++i) pnts[i].set(side, uvs[i]);
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  edge->set3DArc(is3DArc);
  if (edge->isSingleSided(/*face=*/nullptr)) return ERR_SUCCESS;

  return setEdgePntsForSecondFace(edge, 1 - side, findCoEdgeCurve(1 - side)) ? ERR_FAILURE : ERR_SUCCESS;
}
