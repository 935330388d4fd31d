#include "builders/brep/BRepBuilder.h"

#include "builders/brep/BRepBuilderEdgeGeometry.h"
#include "gensrc/PublicCall.h"
#include "history/LocalGeomGenerator.h"
#include "surfaces/Surface.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "topology/geometry/Geometry.h"

BRepBuilder::BRepBuilder(BRepType::Enum geomType) {
  PublicCall const call;
  call.checkEnum(Enum::getNameAsConstChar(geomType), "geomType", "BRepType");
  call.translate([&] { constructor_(geomType); });
}

// --- State and options

bool BRepBuilder::canAddGeometry() const {
  return PublicCall().translate([&] { return canAddGeometry_(); });
}
bool BRepBuilder::isResultAvailable() const {
  return PublicCall().translate([&] { return isResultAvailable_(); });
}
bool BRepBuilder::removedSomeFaces() {
  return PublicCall().translate([&] { return removedSomeFaces_(); });
}
void BRepBuilder::allowRemovalOfProblematicFaces() {
  PublicCall().translate([&] { allowRemovalOfProblematicFaces_(); });
}
void BRepBuilder::setAllowShortEdges() {
  PublicCall().translate([&] { setAllowShortEdges_(); });
}

void BRepBuilder::setState(BRepBuilderState::Enum state) {
  PublicCall().checkEnum(Enum::getNameAsConstChar(state), "state", "BRepBuilderState");
  m_state = state;
}
void BRepBuilder::setGeomType(BRepType::Enum geomType) {
  PublicCall().checkEnum(Enum::getNameAsConstChar(geomType), "geomType", "BRepType");
  m_geomType = geomType;
}

bool BRepBuilder::isPermittedSurfaceType(Surface const& surface) {
  return PublicCall().translate([&] { return isPermittedSurfaceType_(surface); });
}
bool BRepBuilder::envelopeCoversAFullPeriod(Surface const* surf, Envelope const& envelope) {
  PublicCall().checkNotNull(surf, "surf");
  return envelopeCoversAFullPeriod_(surf, envelope);
}

Owner<GBRep> BRepBuilder::getResult() {
  PublicCall const call;
  call.checkState(isResultAvailable(),
                  "This BRepBuilder object hasn't completed building data or was unsuccessful building it. Built "
                  "Geometry is unavailable. In order to access the built Geometry, Finish() must be called first. That "
                  "will set the state to completed.");
  return call.translate([&] { return getResult_(); });
}

// --- Ids

bool BRepBuilder::isValidFaceId(BRepBuilderGeometryId faceId) const {
  return PublicCall().translate([&] { return isValidFaceId_(faceId); });
}
bool BRepBuilder::isValidLoopId(BRepBuilderGeometryId loopId) const {
  return PublicCall().translate([&] { return isValidLoopId_(loopId); });
}
bool BRepBuilder::isValidEdgeId(BRepBuilderGeometryId edgeId) const {
  return PublicCall().translate([&] { return isValidEdgeId_(edgeId); });
}
BRepBuilderGeometryId BRepBuilder::getParentFaceId(BRepBuilderGeometryId loopId) const {
  PublicCall().checkArgument(isValidLoopId(loopId), "loopId",
                             "The supplied loop id doesn't correspond to a loop stored in this BRepBuilder object.");
  return getParentFaceId_(loopId);
}

// --- Steps of adding a co-edge

Err BRepBuilder::getCoEdgeFaceIdxAndFlippedFlag(Edge const* edge, bool bCoEdgeIsReversed, bool* firstCoEdgeForEdge,
                                                int* faceIdx, bool* edgeShouldBeFlipped) const {
  PublicCall const call;
  call.checkNotNull(edge, "edge");
  call.checkNotNull(firstCoEdgeForEdge, "firstCoEdgeForEdge");
  call.checkNotNull(faceIdx, "faceIdx");
  call.checkNotNull(edgeShouldBeFlipped, "edgeShouldBeFlipped");
  *firstCoEdgeForEdge = false;
  *faceIdx = 0;
  *edgeShouldBeFlipped = false;
  return getCoEdgeFaceIdxAndFlippedFlag_(edge, bCoEdgeIsReversed, firstCoEdgeForEdge, faceIdx, edgeShouldBeFlipped);
}

bool BRepBuilder::shouldUseCoEdgeUVCurve(Edge const* edge, int faceIdx, GCurve const* edgeCurve3D,
                                         bool firstCoEdgeForEdge, SurfParamSpaceCurve const* coEdgeCurve,
                                         Edge const* prevEdge) const {
  PublicCall const call;
  call.checkNotNull(edge, "edge");
  call.checkNotNull(edgeCurve3D, "edgeCurve3D");
  return shouldUseCoEdgeUVCurve_(edge, faceIdx, edgeCurve3D, firstCoEdgeForEdge, coEdgeCurve, prevEdge);
}

Err BRepBuilder::computeCoEdgeUVsFromUVCurve(Edge const* edge, int faceIdx, GCurve const* edgeCurve3D,
                                             SurfParamSpaceCurve const* coEdgeCurve, int numPnts, Arr<UV>* uvs) const {
  PublicCall const call;
  call.checkNotNull(edge, "edge");
  call.checkNotNull(edgeCurve3D, "edgeCurve3D");
  call.checkNotNull(coEdgeCurve, "coEdgeCurve");
  call.checkNotNull(uvs, "uvs");
  uvs->clear();
  return computeCoEdgeUVsFromUVCurve_(edge, faceIdx, edgeCurve3D, coEdgeCurve, numPnts, uvs);
}

Err BRepBuilder::checkEdgeCurveAccuracy(GCurve const* edgeCurve3D, Edge const* edge, int faceIdx, bool* accurate) {
  PublicCall const call;
  call.checkNotNull(edgeCurve3D, "edgeCurve3D");
  call.checkNotNull(edge, "edge");
  call.checkNotNull(accurate, "accurate");
  *accurate = false;
  return checkEdgeCurveAccuracy_(edgeCurve3D, edge, faceIdx, accurate);
}
