// The second operand's way into the first, and out again.
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "geomops/shells/GeometryServices.h"
#include "history/GeomGenerator.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "BooleanController";

Err BooleanController::bringInGeom1() {
  if (m_mode == BcoAbsorb ? absorbGeom1() : copyGeom1()) return ERR_FAILURE;
  if (!m_keepSecondOperandAttributes && resetGeom1FaceAttributes(m_geom1Faces)) return ERR_FAILURE;
  // From here on a difference is the intersection with the complement.
  if (m_opType == BtDifference && flipGeom1Faces()) return ERR_FAILURE;
  return ERR_SUCCESS;
}

// In place of its faces near the first operand. These alone can't be moved. They stay in the order of the source: a rehearsal gives
// them other tags than the Boolean after it, and both must do the same.
Err BooleanController::bringInAllOfGeom1() {
  for (Face* face : m_geom1Faces) m_pGeom0->removeFace(face, /*makeInactive=*/false);
  m_geom1Faces.clear();
  m_faceOutlines.clear();
  m_edgeOutlines.clear();
  m_farLoops.clear();
  m_mode = BcoFullCopy;
  return bringInGeom1();
}

// The boxes, where faces have moved by a trace.
Err BooleanController::measureAgain() {
  m_edgeOutlines.clear();
  for (int operand : {0, 1})
    for (Face const* face : operand == 0 ? m_geom0Faces : m_geom1Faces) {
      auto const box = m_faceOutlines.find(face);
      if (box == m_faceOutlines.end()) continue;
      if (face->computeBBox(*m_pTessEpsCntrl, &box->second, &m_edgeOutlines, /*loopBoxes=*/nullptr, /*keepMaps=*/true))
        return ERR_FAILURE;
      m_outlines[operand].add(box->second);
    }
  return ERR_SUCCESS;
}

Err BooleanController::copyGeom1() {
  if (!m_pConstGeom1) return A_FAIL(ERR_FAILURE, 5, "m_pConstGeom1 is null");
  bool const onlyNearby = m_mode == BcoNearbyCopy;
  crs::Map<Face const*, Face*> copies;
  if (measureGeom0() || m_pGeom0->copyNearbyGeom(m_pConstGeom1, m_outlines[0], onlyNearby,
                                                 /*skipFarInnerLoops=*/onlyNearby, m_copyHistoryIndex, &m_faceOutlines,
                                                 &m_edgeOutlines, &m_outlines[1], &copies, m_faceKey0))
    return ERR_FAILURE;
  if (m_geomOpen[1]) m_outlines[1] = getEverywhere();
  if (measureGeom0NearGeom1()) return ERR_FAILURE;

  for (ConstActiveFaceIter it(m_pConstGeom1); !it.isDone(); it.increment()) {
    auto const copy = copies.find(it.data());
    if (copy == copies.end()) continue;
    if (!copy->second) return A_FAIL(ERR_FAILURE, 5, "Internal error: FaceFaceMap is corrupt.");
    m_geom1Faces.append(copy->second);
  }
  return ERR_SUCCESS;
}

static GeomTable const* getGeomTable(Geometry const* geom) {
  GeomGenerator const* const generator = geom->getCurGeomGenerator();
  return generator ? &generator->getGeomTable() : nullptr;
}

Err BooleanController::absorbGeom1() {
  if (!m_pNonConstGeom1) return A_FAIL(ERR_FAILURE, 5, "m_pNonConstGeom1 is null");
  for (ActiveFaceIter it(m_pNonConstGeom1); !it.isDone(); it.increment()) m_geom1Faces.append(it.data());
  if (measureGeom0() ||
      m_pNonConstGeom1->computeBBoxes(&m_outlines[1], &m_faceOutlines, &m_edgeOutlines, nullptr, /*keepEntries=*/true))
    return ERR_FAILURE;
  if (m_geomOpen[1]) m_outlines[1] = getEverywhere();
  if (measureGeom0NearGeom1()) return ERR_FAILURE;
  // Nobody would clear the entries of another table when the first operand deletes what they lead to.
  if (getGeomTable(m_pGeom0) != getGeomTable(m_pNonConstGeom1)) cleanGeometryFromGeomTableWithCheck(m_pNonConstGeom1);
  m_pGeom0->transferContent(std::exchange(m_pNonConstGeom1, nullptr));
  return ERR_SUCCESS;
}

Outline BooleanController::getEverywhere() {
  double const min[3] = {-1e30, -1e30, -1e30}, max[3] = {1e30, 1e30, 1e30};
  return Outline(min, max);
}

Err BooleanController::resetGeom1FaceAttributes(Arr<Face*>& faces) {
  for (Face* face : faces) {
    if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input geometry or internal error for Booleans.");
    face->setRenderStyleId(ElementId());
    face->clearHatching();
    face->m_attributes = 0;
    if (!GFaceRegionIter(face).isDone()) A_WARN(5, "Need to remove face regions");
    face->resetGInfo();
    for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
      it.data()->resetGInfo();
      if (edgeFacesAreTangent(it.data(), TENTH_DEGREE, /*ignoreOrientation=*/true))
        it.data()->setVisibleType(VT_HIDDEN);
    }
  }
  return ERR_SUCCESS;
}

Err BooleanController::flipGeom1Faces() {
  for (Face* face : m_geom1Faces) {
    if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input geometry or internal error for Booleans.");
    Geometry::flipFaceAndEdgeLoops(face);
  }
  return ERR_SUCCESS;
}

Err BooleanController::removeGeom1(bool removeIntersectionEdges) {
  if (!m_pGeom0) return A_FAIL(ERR_FAILURE, 5, "m_pGeom0 is null in BooleanController::removeGeom1.");
  for (Face* face : m_geom1Faces) m_pGeom0->removeFace(face, /*makeInactive=*/true);
  if (removeIntersectionEdges) removeIntEdges();
  return ERR_SUCCESS;
}

void BooleanController::removeIntEdges() {
  crs::Set<Edge*> removed;
  for (VertexInfo& vertex : m_vertices) {
    for (PntOnEdge const& pnt : vertex.m_pntsOnIntEdges) {
      if (!removed.insert(pnt.m_pEdge).second) continue;
      m_edgeClass.erase(pnt.m_pEdge);
      m_pGeom0->removeEdge(pnt.m_pEdge);
    }
    vertex.m_pntsOnIntEdges.clear();
  }
}
