#include "builders/brep/BRepBuilder.h"

#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "builders/brep/BRepBuilderEdgeGeometry.h"
#include "geomops/shells/GeometryServices.h"
#include "history/LocalGeomGenerator.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "BRepBuilder";

A_CLASS_NO_FACTORY(BRepBuilder)

void BRepBuilder::constructor_(BRepType::Enum geomType) {
  m_pGeom.reset(new Geometry(m_tessEpsCntrl));
  m_pGeomGenerator.reset(new LocalGeomGenerator(/*usesReverseEdgeLookup=*/false));
  m_pGeom->setCurGeomGenerator(m_pGeomGenerator.get());
  m_edgeHistCounter = 0;
  m_faceHistCounter = 0;
  m_geomType = geomType;
  m_allowRemovalOfProblematicFaces = false;
  m_removedSomeFaces = false;
}

BRepBuilder::~BRepBuilder() = default;

// --- State

bool BRepBuilder::canAddGeometry_() const { return m_state == BRepBuilderState::AcceptingData && m_pGeom; }
bool BRepBuilder::isResultAvailable_() const { return m_state == BRepBuilderState::Completed && m_pGeom; }

bool BRepBuilder::hasEnoughFaces_() const {
  if (!m_pGeom) return false;
  bool const isClosed = m_geomType == BRepType::Solid || m_geomType == BRepType::Void;
  return m_pGeom->getNumActiveFaces() >= (isClosed ? 2 : 1);
}

Owner<GBRep> BRepBuilder::getResult_() {
  forgetAllNodes();
  m_pGeom->setCurGeomGenerator(nullptr);
  m_state = BRepBuilderState::InvalidState;
  return std::move(m_pGeom);
}

void BRepBuilder::discardGeometry() {
  forgetAllNodes();
  m_pGeom.reset();
  m_state = BRepBuilderState::InvalidState;
}

void BRepBuilder::emptyGeometry() {
  forgetAllNodes();
  m_pGeom->removeAll();
  m_state = BRepBuilderState::InvalidState;
}

// --- Options

void BRepBuilder::setAllowShortEdges_() {
  if (!geomIsEmpty(m_pGeom.get()))
    throw InvalidOperationException(getImplementationId(A_SOURCE),
                                    "BRepBuilder::setAllowShortEdges was called after geometry creation was begun.");
  m_allowShortEdges = true;
}

void BRepBuilder::setAllowDegenerateEdges_() {
  if (!geomIsEmpty(m_pGeom.get()))
    throw InvalidOperationException(
        getImplementationId(A_SOURCE),
        "BRepBuilder::setAllowDegenerateEdges was called after geometry creation was begun.");
  m_allowDegenerateEdges = true;
}

void BRepBuilder::setAllowBorderlineEdgeLoopIntersections_(bool allow) {
  if (!geomIsEmpty(m_pGeom.get()))
    throw InvalidOperationException(
        getImplementationId(A_SOURCE),
        "BRepBuilder::setAllowBorderlineEdgeLoopIntersections_ was called after geometry creation was begun.");
  m_allowBorderlineEdgeLoopIntersections = allow;
}

// --- Ids

static bool isOfKind(ARuntimeClass const* kind, ARuntimeClass const* wanted) { return kind && kind->isKindOf(wanted); }

bool BRepBuilder::isValidFaceId_(BRepBuilderGeometryId faceId) const {
  return isOfKind(m_idCorrespondence.findKind(faceId), Face::s_GetARunTimeClass());
}
bool BRepBuilder::isValidLoopId_(BRepBuilderGeometryId loopId) const {
  return isOfKind(m_idCorrespondence.findKind(loopId), EdgeLoop::s_GetARunTimeClass());
}
bool BRepBuilder::isValidEdgeId_(BRepBuilderGeometryId edgeId) const {
  return isOfKind(m_idCorrespondence.findKind(edgeId), Edge::s_GetARunTimeClass());
}

Face* BRepBuilder::findFace(BRepBuilderGeometryId faceId) const {
  return isValidFaceId_(faceId) ? static_cast<Face*>(m_idCorrespondence.findNode(faceId)) : nullptr;
}
EdgeLoop* BRepBuilder::findLoop(BRepBuilderGeometryId loopId) const {
  return isValidLoopId_(loopId) ? static_cast<EdgeLoop*>(m_idCorrespondence.findNode(loopId)) : nullptr;
}
Edge* BRepBuilder::findEdge(BRepBuilderGeometryId edgeId) const {
  return isValidEdgeId_(edgeId) ? static_cast<Edge*>(m_idCorrespondence.findNode(edgeId)) : nullptr;
}

void BRepBuilder::forgetEdge(Edge* edge) {
  forgetEdgeGeometry(edge);
  m_idCorrespondence.forgetNode(edge);
}

void BRepBuilder::forgetEdgeGeometry(Edge* edge) {
  auto const entry = m_edgesWithGeometry.find(edge);  // another edge may have the same tag
  if (entry != m_edgesWithGeometry.end() && *entry == edge) m_edgesWithGeometry.erase(entry);
  for (int const side : {0, 1}) m_coEdgeUVCurveMap.erase({edge, side});
}

void BRepBuilder::forgetAllNodes() {
  m_edgesWithGeometry.clear();
  m_coEdgeUVCurveMap.clear();
  m_idCorrespondence.forgetAllNodes();
}

// --- Open faces and loops

bool BRepBuilder::isFaceActive_(BRepBuilderGeometryId faceId) const {
  return m_faceIdToActiveLoopIdMap.contains(faceId);
}

bool BRepBuilder::isFaceAcceptingNewLoops_(BRepBuilderGeometryId faceId) const {
  return isFaceActive_(faceId) && areAllLoopsFinished_(faceId);
}

bool BRepBuilder::areAllLoopsFinished_(BRepBuilderGeometryId faceId) const {
  auto const openLoop = m_faceIdToActiveLoopIdMap.find(faceId);
  return openLoop == m_faceIdToActiveLoopIdMap.end() || openLoop->second == BRepBuilderGeometryId();
}

bool BRepBuilder::areAllFacesFinished_() const { return m_faceIdToActiveLoopIdMap.empty(); }

bool BRepBuilder::isLoopActive_(BRepBuilderGeometryId loopId) const {
  auto const openLoop = m_faceIdToActiveLoopIdMap.find(getParentFaceId(loopId));
  return openLoop != m_faceIdToActiveLoopIdMap.end() && openLoop->second == loopId;
}

BRepBuilderGeometryId BRepBuilder::getParentFaceId_(BRepBuilderGeometryId loopId) const {
  EdgeLoop const* const loop = findLoop(loopId);
  Face const* const face = loop ? loop->getFace() : nullptr;
  return face ? m_idCorrespondence.find(face) : BRepBuilderGeometryId();
}

bool BRepBuilder::hasEnoughLoops_(BRepBuilderGeometryId faceId) const {
  Face const* const face = findFace(faceId);
  return face && face->getFirstLoop();
}

bool BRepBuilder::hasEnoughCoEdges_(BRepBuilderGeometryId loopId) const {
  EdgeLoop const* const loop = findLoop(loopId);
  Edge const* const first = loop ? loop->first() : nullptr;
  Edge const* const second = first ? first->next(loop->getFace()) : nullptr;
  return second && second != first;
}

// --- What is known of edges

Err BRepBuilder::getCoEdgeFaceIdxAndFlippedFlag_(Edge const* edge, bool bCoEdgeIsReversed, bool* firstCoEdgeForEdge,
                                                 int* faceIdx, bool* edgeShouldBeFlipped) const {
  if (!m_pGeom)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "BRepBuilder::getCoEdgeFaceIdxAndFlippedFlag_() called for an invalid BRepBuilder (null geometry).");
  if (firstCoEdgeForEdge) *firstCoEdgeForEdge = true;
  if (faceIdx) *faceIdx = 0;
  if (edgeShouldBeFlipped) *edgeShouldBeFlipped = false;
  if (!edge || !firstCoEdgeForEdge || !faceIdx || !edgeShouldBeFlipped)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for BRepBuilder::getCoEdgeFaceIdxAndFlippedFlag_().");

  if (edge->getFace(0) && edge->getFace(1))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Non-manifold condition? BRepBuilder::getCoEdgeFaceIdxAndFlippedFlag_() was already called twice for "
                  "this edge.");
  if (edge->getFace(1))
    return A_FAIL(ERR_FAILURE, 8,
                  "Inconsistency in BRepBuilder::getCoEdgeFaceIdxAndFlippedFlag_(): internal convention for "
                  "co-edge/face correspondence violated.");

  *firstCoEdgeForEdge = !edge->getFace(0);
  *faceIdx = *firstCoEdgeForEdge ? 0 : 1;
  *edgeShouldBeFlipped = bCoEdgeIsReversed == *firstCoEdgeForEdge;
  return ERR_SUCCESS;
}

BRepBuilderEdgeGeometry const* BRepBuilder::getBRepBuilderEdgeGeom_(BRepBuilderGeometryId edgeId) const {
  if (!isValidEdgeId(edgeId)) return A_FAIL(nullptr, 8, "Invalid input for BRepBuilder::getBRepBuilderEdgeGeom_().");
  auto const entry = m_edgeIdToEdgeGeomMap.find(edgeId);
  if (entry == m_edgeIdToEdgeGeomMap.end())
    return A_FAIL(
        nullptr, 8,
        "Invalid input for BRepBuilder::getBRepBuilderEdgeGeom_(); edge id not found in EdgeIdToEdgeGeomMap.");
  if (!entry->second) return A_FAIL(nullptr, 8, "Null BRepBuilderEdgeGeometry in BRepBuilder's EdgeIdToEdgeGeomMap.");
  return entry->second.get();
}
