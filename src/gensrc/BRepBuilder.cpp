/*
 * Checks arguments and state for a builder of boundary representations, then hands each call to a
 * worker of the same name with a trailing underscore. A caller adds faces, loops in them and
 * edges, ties edges to loops through co-edges, finishes each loop before its face, and calls
 * finish before getResult. The ids that the add methods return name those parts in later calls. No
 * check's return value is looked at, so the code after a check relies on a failed one not coming
 * back. The later methods, steps of adding and finishing, clear certain outputs first and return
 * what their workers report.
 */
#include "builders/brep/BRepBuilder.h"

#include "builders/brep/BRepBuilderEdgeGeometry.h"
#include "gensrc/PublicCall.h"
#include "history/LocalGeomGenerator.h"
#include "surfaces/Surface.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationInfo.h"

// The value is judged by the name looked up for it, and this happens before constructor_ sees it.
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
// A switch for the worker to record. Whether faces were in fact dropped is asked separately,
// through removedSomeFaces.
void BRepBuilder::allowRemovalOfProblematicFaces() {
  PublicCall().translate([&] { allowRemovalOfProblematicFaces_(); });
}
void BRepBuilder::setAllowShortEdges() {
  PublicCall().translate([&] { setAllowShortEdges_(); });
}

// Any state with a valid name is taken, whatever the current one is: no order of states is
// enforced here.
void BRepBuilder::setState(BRepBuilderState::Enum state) {
  PublicCall().checkEnum(Enum::getNameAsConstChar(state), "state", "BRepBuilderState");
  m_state = state;
}
// Only m_geomType changes. Faces that were added before the call aren't looked at here.
void BRepBuilder::setGeomType(BRepType::Enum geomType) {
  PublicCall().checkEnum(Enum::getNameAsConstChar(geomType), "geomType", "BRepType");
  m_geomType = geomType;
}

bool BRepBuilder::isPermittedSurfaceType(Surface const& surface) {
  return PublicCall().translate([&] { return isPermittedSurfaceType_(surface); });
}
// The null check guards surf alone; the envelope comes by reference.
bool BRepBuilder::envelopeCoversAFullPeriod(Surface const* surf, Envelope const& envelope) {
  PublicCall().checkNotNull(surf, "surf");
  return envelopeCoversAFullPeriod_(surf, envelope);
}

// isResultAvailable makes a PublicCall of its own while this one is alive, so PublicCall objects
// have to bear nesting. The same goes for canAddGeometry in the methods below.
Owner<GBRep> BRepBuilder::getResult() {
  PublicCall const call;
  call.checkState(isResultAvailable(),
                  "This BRepBuilder object hasn't completed building data or was unsuccessful building it. Built "
                  "Geometry is unavailable. In order to access the built Geometry, Finish() must be called first. That "
                  "will set the state to completed.");
  return call.translate([&] { return getResult_(); });
}

// --- Ids

static constexpr char NO_SUCH_LOOP[] =
    "The supplied loop id doesn't correspond to a loop stored in this BRepBuilder object.";

// Answers false for an id that doesn't fit instead of reporting an error, which lets the other
// methods use it as the condition of their own checks.
bool BRepBuilder::isValidFaceId(BRepBuilderGeometryId faceId) const {
  return PublicCall().translate([&] { return isValidFaceId_(faceId); });
}
bool BRepBuilder::isValidLoopId(BRepBuilderGeometryId loopId) const {
  return PublicCall().translate([&] { return isValidLoopId_(loopId); });
}
bool BRepBuilder::isValidEdgeId(BRepBuilderGeometryId edgeId) const {
  return PublicCall().translate([&] { return isValidEdgeId_(edgeId); });
}
// Takes a loop's id, not a face's. The check comes first because the worker is given the id as it
// stands.
BRepBuilderGeometryId BRepBuilder::getParentFaceId(BRepBuilderGeometryId loopId) const {
  PublicCall().checkArgument(isValidLoopId(loopId), "loopId", NO_SUCH_LOOP);
  return getParentFaceId_(loopId);
}

// --- Adding and finishing

static constexpr char NOT_ACCEPTING_DATA[] =
    "This BRepBuilder object isn't accepting new data, either because it has already been used to build geometry, or "
    "because of an error. Consult the State property of the BRepBuilder object for more details.";
// Shared by addLoop, finishFace and setFaceMaterialId, so a change of wording shows in all three.
static constexpr char NO_SUCH_FACE[] =
    "The supplied face id doesn't correspond to a face stored in this BRepBuilder object.";
static constexpr char NO_SUCH_EDGE[] =
    "The supplied edge id doesn't correspond to an edge stored in this BRepBuilder object.";
// These messages reach the caller and spell the method names with a capital, unlike the methods in
// this class.
static constexpr char FACE_IS_FINISHED[] = "FinishFace() has already been called on faceId.";
static constexpr char LOOP_IS_FINISHED[] = "FinishLoop() has already been called on loopId.";

// The state is the sole condition, as a face depends on nothing added before it. Keep the returned
// id: addLoop, setFaceMaterialId and finishFace ask for it.
BRepBuilderGeometryId BRepBuilder::addFace(BRepBuilderSurfaceGeometry const& surfaceGeom, bool bFaceIsReversed) {
  PublicCall const call;
  call.checkState(canAddGeometry(), NOT_ACCEPTING_DATA);
  return call.translate([&] { return addFace_(surfaceGeom, bFaceIsReversed); });
}

BRepBuilderGeometryId BRepBuilder::addLoop(BRepBuilderGeometryId faceId) {
  PublicCall const call;
  call.checkState(canAddGeometry(), NOT_ACCEPTING_DATA);
  // The order matters: the id must be known to exist before the two questions about the face
  // behind it are asked.
  call.checkArgument(isValidFaceId(faceId), "faceId", NO_SUCH_FACE);
  call.checkArgument(isFaceActive_(faceId), "faceId", FACE_IS_FINISHED);
  // A face takes one loop at a time, so an outer loop has to be finished before a loop for a hole
  // is begun.
  call.checkArgument(isFaceAcceptingNewLoops_(faceId), "faceId",
                     "Please finish the previous loop by calling FinishLoop() before adding a new one.");
  return call.translate([&] { return addLoop_(faceId); });
}

// An edge belongs to no loop yet, so no face or loop id is needed. It gets its place through
// addCoEdge, which takes the id returned here.
BRepBuilderGeometryId BRepBuilder::addEdge(BRepBuilderEdgeGeometry const& edgeGeom) {
  PublicCall const call;
  call.checkState(canAddGeometry(), NOT_ACCEPTING_DATA);
  return call.translate([&] { return addEdge_(edgeGeom); });
}

// Ties an edge to a loop that is still open. Both ids are checked before the loop is asked whether
// it is active, so a wrong id is reported as such and not as a finished loop.
BRepBuilderGeometryId BRepBuilder::addCoEdge(BRepBuilderGeometryId loopId, BRepBuilderGeometryId edgeId,
                                             bool bEdgeFlipped) {
  PublicCall const call;
  call.checkState(canAddGeometry(), NOT_ACCEPTING_DATA);
  call.checkArgument(isValidLoopId(loopId), "loopId", NO_SUCH_LOOP);
  call.checkArgument(isValidEdgeId(edgeId), "edgeId", NO_SUCH_EDGE);
  call.checkArgument(isLoopActive_(loopId), "loopId", LOOP_IS_FINISHED);
  return call.translate([&] { return addCoEdge_(loopId, edgeId, bEdgeFlipped); });
}

// Differs from the overload above by a curve in the surface's parameter plane, handed on for this
// co-edge. The conditions on state, ids and loop are the same.
BRepBuilderGeometryId BRepBuilder::addCoEdge(BRepBuilderGeometryId loopId, BRepBuilderGeometryId edgeId,
                                             bool bEdgeFlipped, SurfParamSpaceCurve const& coEdgeCurve) {
  PublicCall const call;
  call.checkState(canAddGeometry(), NOT_ACCEPTING_DATA);
  call.checkArgument(isValidLoopId(loopId), "loopId", NO_SUCH_LOOP);
  call.checkArgument(isValidEdgeId(edgeId), "edgeId", NO_SUCH_EDGE);
  call.checkArgument(isLoopActive_(loopId), "loopId", LOOP_IS_FINISHED);
  return addCoEdge_(loopId, edgeId, bEdgeFlipped, coEdgeCurve);
}

// The two functions below don't ask for the state: what the ids stand for decides.

void BRepBuilder::finishLoop(BRepBuilderGeometryId loopId) {
  PublicCall const call;
  call.checkArgument(isValidLoopId(loopId), "loopId", NO_SUCH_LOOP);
  // This is what turns down a second call for the same loop. It also keeps the count of co-edges
  // from being asked for a loop that is closed already.
  call.checkArgument(isLoopActive_(loopId), "loopId", LOOP_IS_FINISHED);
  // As the message says, two co-edges are the least, so a loop made of a single edge that closes
  // on itself is refused.
  call.checkArgument(hasEnoughCoEdges_(loopId), "loopId", "The edge loop has fewer than two co-edges.");
  call.translate([&] { finishLoop_(loopId); });
}

void BRepBuilder::finishFace(BRepBuilderGeometryId faceId) {
  PublicCall const call;
  call.checkArgument(isValidFaceId(faceId), "faceId", NO_SUCH_FACE);
  // Asked ahead of the loops, so a repeated call is reported as such whatever the face contains.
  call.checkArgument(isFaceActive_(faceId), "faceId", FACE_IS_FINISHED);
  // A face without loops gets its own message here, instead of being judged by a question about
  // all of its loops.
  call.checkArgument(hasEnoughLoops_(faceId), "faceId", "The face has no edge loops.");
  call.checkArgument(areAllLoopsFinished_(faceId), "faceId",
                     "FinishLoop() must be called on all the edge loops of faceId.");
  call.translate([&] { finishFace_(faceId); });
}

// Doesn't ask whether the face is still active, so the material can also be set after finishFace,
// as long as the builder accepts data.
void BRepBuilder::setFaceMaterialId(BRepBuilderGeometryId faceId, ElementId materialId) {
  PublicCall const call;
  call.checkState(canAddGeometry(), NOT_ACCEPTING_DATA);
  call.checkArgument(isValidFaceId(faceId), "faceId", NO_SUCH_FACE);
  call.translate([&] { setFaceMaterialId_(faceId, materialId); });
}

BRepBuilderOutcome::Enum BRepBuilder::finish() {
  PublicCall const call;
  call.checkState(canAddGeometry(), NOT_ACCEPTING_DATA);
  // The number of faces is asked before their condition, so a builder with too few is told that
  // first. Edges that no loop uses aren't asked about here.
  call.checkState(hasEnoughFaces_(), "BRep doesn't have enough faces.");
  call.checkState(areAllFacesFinished_(), "FinishFace() must be called on all the faces of the BRepBuilder.");
  return call.translate([&] { return finish_(); });
}

// --- Steps of adding a co-edge

Err BRepBuilder::getCoEdgeFaceIdxAndFlippedFlag(Edge const* edge, bool bCoEdgeIsReversed, bool* firstCoEdgeForEdge,
                                                int* faceIdx, bool* edgeShouldBeFlipped) const {
  // The pointers are checked before the defaults are written through them. Since the worker may
  // return early with an error, look at the Err before trusting false, 0 and false as answers.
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
  // coEdgeCurve and prevEdge aren't checked, so null passes through to the worker. edge and
  // edgeCurve3D must be given.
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
  // Here the curve is required, unlike in shouldUseCoEdgeUVCurve, whose answer should be asked for
  // first when there may be none.
  call.checkNotNull(coEdgeCurve, "coEdgeCurve");
  call.checkNotNull(uvs, "uvs");
  // Points left from an earlier use of the array are dropped, so they can't mix with the new ones.
  uvs->clear();
  return computeCoEdgeUVsFromUVCurve_(edge, faceIdx, edgeCurve3D, coEdgeCurve, numPnts, uvs);
}

// accurate starts as false, so a worker that fails before deciding doesn't leave the curve marked
// as accurate. The Err tells failure from a real no.
Err BRepBuilder::checkEdgeCurveAccuracy(GCurve const* edgeCurve3D, Edge const* edge, int faceIdx,
                                        bool* accurate) const {
  PublicCall const call;
  call.checkNotNull(edgeCurve3D, "edgeCurve3D");
  call.checkNotNull(edge, "edge");
  call.checkNotNull(accurate, "accurate");
  *accurate = false;
  return checkEdgeCurveAccuracy_(edgeCurve3D, edge, faceIdx, accurate);
}

Err BRepBuilder::assignOrUpdateEdgeGeometry(Edge* edge, BRepBuilderEdgeGeometry const& edgeGeom,
                                            bool firstCoEdgeForEdge, int faceIdx,
                                            SurfParamSpaceCurve const* coEdgeCurve, Edge const* prevEdge) {
  // The PublicCall is a temporary that ends with this statement, before the worker starts. Only
  // edge is checked; coEdgeCurve and prevEdge go on as they are, null included.
  PublicCall().checkNotNull(edge, "edge");
  return assignOrUpdateEdgeGeometry_(edge, edgeGeom, firstCoEdgeForEdge, faceIdx, coEdgeCurve, prevEdge);
}

// const covers the builder but not the edge, which the worker receives through a pointer that lets
// it change the points.
Err BRepBuilder::setEdgePntsForSecondFace(Edge* edge, int faceIdx, SurfParamSpaceCurve const* coEdgeCurve) const {
  PublicCall().checkNotNull(edge, "edge");
  return setEdgePntsForSecondFace_(edge, faceIdx, coEdgeCurve);
}

Err BRepBuilder::shiftEdgeLoopsForPeriodicCoordinates(BRepBuilderGeometryId faceId, bool updateEnvelopes,
                                                      bool* changed) {
  // changed is optional. When given, it is reset first, so it doesn't keep a true from an earlier
  // face.
  if (changed) *changed = false;
  return shiftEdgeLoopsForPeriodicCoordinates_(faceId, updateEnvelopes, changed);
}

// --- Steps of finishing

Err BRepBuilder::retessellateEdge(Edge* edge, GeomValidationInfo const& validationInfo) const {
  PublicCall().checkNotNull(edge, "edge");
  return retessellateEdge_(edge, validationInfo);
}

bool BRepBuilder::validateEdge(Edge const* edge, GeomValidationInfo* validationInfo) const {
  PublicCall const call;
  call.checkNotNull(edge, "edge");
  call.checkNotNull(validationInfo, "validationInfo");
  // Cleared so that one object can serve for several edges and holds findings about the latest
  // alone.
  validationInfo->clear();
  return validateEdge_(edge, validationInfo);
}

Err BRepBuilder::removeFaceFromCompletedGeometry(Face* face) {
  PublicCall().checkNotNull(face, "face");
  return removeFaceFromCompletedGeometry_(face);
}

Err BRepBuilder::removeEdgeFromCompletedGeometry(Edge* edge) {
  PublicCall().checkNotNull(edge, "edge");
  return removeEdgeFromCompletedGeometry_(edge);
}

// is3DArc starts as false, so an edge isn't taken for an arc when the worker stops with an error
// before it decides.
Err BRepBuilder::compute3DArcFlag(Edge const* edge, BRepBuilderEdgeGeometry const& edgeGeom, bool* is3DArc) const {
  PublicCall const call;
  call.checkNotNull(edge, "edge");
  call.checkNotNull(is3DArc, "is3DArc");
  *is3DArc = false;
  return compute3DArcFlag_(edge, edgeGeom, is3DArc);
}
