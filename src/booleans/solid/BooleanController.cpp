#include "booleans/solid/BooleanController.h"

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/FindEdgesAtPnt.h"
#include "geomops/shells/GeometryServices.h"
#include "history/GeomGenerator.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "BooleanController";

static constexpr int DEFAULT_FACE_KEY = 5;

BooleanController::BooleanController(Geometry* geom0, Geometry* geom1, BooleanType opType, bool geom0Inverted,
                                     bool geom1Inverted, BooleanOptionsAbsorb const& options, bool shrinkBoxTest)
    : m_pGeom0(geom0),
      m_bGeom0Inverted(geom0Inverted),
      m_pNonConstGeom1(geom1),
      m_bGeom1Inverted(geom1Inverted),
      m_mode(BcoAbsorb),
      m_opType(opType),
      m_handleNonManifoldConditions(options.m_handleNonManifoldConditions),
      m_mergeCoincidentFaces(options.m_mergeCoincidentFaces),
      m_shrinkBoxTest(shrinkBoxTest),
      m_mergeNonPlanarFaces(options.m_mergeNonPlanarFaces),
      m_keepSecondOperandAttributes(options.m_keepSecondOperandAttributes) {
  start(geom1);
}

BooleanController::BooleanController(Geometry* geom0, Geometry const* geom1, BooleanType opType, bool geom0Inverted,
                                     bool geom1Inverted, BooleanOptionsCopy const& options, bool shrinkBoxTest)
    : m_pGeom0(geom0),
      m_bGeom0Inverted(geom0Inverted),
      m_pConstGeom1(geom1),
      m_bGeom1Inverted(geom1Inverted),
      m_mode(options.m_copyNearbyFacesOnly ? BcoNearbyCopy : BcoFullCopy),
      m_opType(opType),
      m_handleNonManifoldConditions(options.m_handleNonManifoldConditions),
      m_mergeCoincidentFaces(options.m_mergeCoincidentFaces),
      m_copyHistoryIndex(options.m_copyHistoryIndex),
      m_shrinkBoxTest(shrinkBoxTest),
      m_mergeNonPlanarFaces(options.m_mergeNonPlanarFaces),
      m_keepSecondOperandAttributes(options.m_keepSecondOperandAttributes) {
  // Far faces of the second operand belong to the result when that reaches beyond the first one.
  if (m_mode == BcoNearbyCopy && (opType == BtUnion) != geom0Inverted) {
    A_WARN(5, "Inappropriate request for optimized copy Boolean; using unoptimized Boolean");
    m_mode = BcoFullCopy;
  }
  start(geom1);
}

BooleanController::BooleanController(Geometry const* geom0, Geometry const* geom1, bool geom0Inverted,
                                     bool geom1Inverted, bool handleNonManifoldConditions)
    : m_pGeom0(const_cast<Geometry*>(geom0)),
      m_bGeom0Inverted(geom0Inverted),
      m_pConstGeom1(geom1),
      m_bGeom1Inverted(geom1Inverted),
      m_mode(BcoQuery),
      m_opType(BtIntersect),
      m_handleNonManifoldConditions(handleNonManifoldConditions) {
  start(geom1);
}

void BooleanController::start(Geometry const* geom1) {
  A_REQUIRE(m_pGeom0 && geom1 && static_cast<unsigned>(m_opType) <= BtIntersect);
  m_pTessEpsCntrl = &m_pGeom0->getTessEpsCntrl();
  for (ActiveFaceIter it(m_pGeom0); !it.isDone(); it.increment()) m_geom0Faces.append(it.data());
  Geometry const* const geoms[2] = {m_pGeom0, geom1};
  for (int operand : {0, 1}) {
    m_geomEmpty[operand] = geomIsEmpty(geoms[operand]);
    m_geomOpen[operand] = geoms[operand]->isGeometryOpen();
  }
}

Err BooleanController::setFaceKey0(int key) {
  if (key != DEFAULT_FACE_KEY && !m_pGeom0->getCurGeomGenerator())
    return A_FAIL(ERR_FAILURE, 5, "Cannot be changed if geometry 0 is not using a local geom gen");
  m_faceKey0 = key;
  return ERR_SUCCESS;
}

void BooleanController::setEdgeClass(Edge* edge, EdgeClass edgeClass, bool const* isGeom1Edge) {
  m_edgeClass[edge] = edgeClass;
  if (isGeom1Edge && edgeClass == (*isGeom1Edge ? EdgeClassKept : EdgeClassDiscarded)) m_geom0Changed = true;
}

bool BooleanController::isResultInverted() const {
  switch (m_opType) {
    case BtUnion:
      return m_bGeom0Inverted || m_bGeom1Inverted;
    case BtDifference:
      return m_bGeom0Inverted && !m_bGeom1Inverted;
    case BtIntersect:
      return m_bGeom0Inverted && m_bGeom1Inverted;
  }
  return false;
}

Err BooleanController::addEdgesAtPnt(VertexInfo* vertex, int operand, PntOnEdge const& pnt, int* idx) {
  if (idx) *idx = -1;
  if (!vertex || !pnt.m_pEdge || (operand != 0 && operand != 1))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::addEdgesAtPnt.");

  double const tol = m_pTessEpsCntrl->getVertexEps();
  Arr<PntOnEdge> pnts;
  if (findEdgesAtPnt(pnt, tol, /*twoSided=*/!m_geomOpen[operand], &pnts)) return ERR_FAILURE;
  int ownPlace = -1;
  for (PntOnEdge const& found : pnts) {
    int place;
    if (vertex->addPntOnEdge(operand, found, tol, nullptr, &place)) return ERR_FAILURE;
    if (found.m_pEdge == pnt.m_pEdge) ownPlace = place;
  }
  if (ownPlace < 0) return A_FAIL(ERR_FAILURE, 5, "Input edge was neither found in nor added to edge list.");
  if (idx) *idx = ownPlace;
  return ERR_SUCCESS;
}
