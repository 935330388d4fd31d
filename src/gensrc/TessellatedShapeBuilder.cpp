/*
 * Guards the public calls that collect faces into face sets and turn them into a result. Opening a
 * set needs the previous one closed, adding a face needs an open set, and closing needs a set that
 * isn't empty. Target and fallback are checked as enums when they are set, and also as a pair when
 * they are passed to build. Meshes and geometry leave the result classes through getters that
 * first test an availability flag.
 */
#include "builders/tessellated/TessellatedShapeBuilder.h"

#include "curves/loops/CurveLoop.h"
#include "gensrc/PublicCall.h"
#include "pictor/nodes/GPolyMesh.h"

TessellatedShapeBuilder::TessellatedShapeBuilder() = default;

// --- Face sets

void TessellatedShapeBuilder::openConnectedFaceSet(bool isSolid) {
  PublicCall const call;
  // Sets don't nest: while one is open, a second call stops here, before openConnectedFaceSet_ can
  // touch the faces gathered so far.
  call.checkState(isFaceSetClosed_(), "A face set is open and a geometry cannot be build until it is closed.");
  call.translate([&] { openConnectedFaceSet_(isSolid); });
}

void TessellatedShapeBuilder::addFace(TessellatedFace& face) {
  PublicCall const call;
  call.checkState(!isFaceSetClosed_(), "A face set is closed and faces cannot be added to it.");
  // The test is a public method, so a caller can ask the same question before adding the face.
  call.checkArgument(doesFaceHaveEnoughLoopsAndVertices(face), "face",
                     "The 'face' does not have enough loops and/or vertices to be valid.");
  call.translate([&] { addFace_(face); });
}

bool TessellatedShapeBuilder::doesFaceHaveEnoughLoopsAndVertices(TessellatedFace const& face) const {
  return PublicCall().translate([&] { return doesFaceHaveEnoughLoopsAndVertices_(face); });
}

void TessellatedShapeBuilder::closeConnectedFaceSet() {
  PublicCall const call;
  call.checkState(isFaceSetNotEmpty_(), "A face set is empty and cannot be closed until some faces are added.");
  call.translate([&] { closeConnectedFaceSet_(); });
}

void TessellatedShapeBuilder::cancelConnectedFaceSet() {
  PublicCall().translate([&] { cancelConnectedFaceSet_(); });
}
void TessellatedShapeBuilder::clear() {
  PublicCall().translate([&] { clear_(); });
}
int TessellatedShapeBuilder::getNumberOfCompletedFaceSets() const {
  return PublicCall().translate([&] { return getNumberOfCompletedFaceSets_(); });
}

// --- What to build

static void checkTarget(PublicCall const& call, TessellatedShapeBuilderTarget::Enum target,
                        PublicCall::Where where = PublicCall::Where::current()) {
  // The default for where is evaluated at the call of this helper, so the place passed on belongs
  // to the public method.
  call.checkEnum(Enum::getNameAsConstChar(target), "target", "TessellatedShapeBuilderTarget", where);
}
static void checkFallback(PublicCall const& call, TessellatedShapeBuilderFallback::Enum fallback,
                          PublicCall::Where where = PublicCall::Where::current()) {
  call.checkEnum(Enum::getNameAsConstChar(fallback), "fallback", "TessellatedShapeBuilderFallback", where);
}

void TessellatedShapeBuilder::setTarget(TessellatedShapeBuilderTarget::Enum target) {
  // Target and fallback are set one at a time and not compared here, so a change from one valid
  // pair to another may pass through a pair that doesn't fit.
  checkTarget(PublicCall(), target);
  m_target = target;
}
void TessellatedShapeBuilder::setFallback(TessellatedShapeBuilderFallback::Enum fallback) {
  checkFallback(PublicCall(), fallback);
  m_fallback = fallback;
}

bool TessellatedShapeBuilder::areTargetAndFallbackCompatible(TessellatedShapeBuilderTarget::Enum target,
                                                             TessellatedShapeBuilderFallback::Enum fallback) const {
  PublicCall const call;
  // Both enums are checked before the pair is looked at, so areTargetAndFallbackCompatible_ gets
  // values that have passed checkEnum.
  checkTarget(call, target);
  checkFallback(call, fallback);
  return call.translate([&] { return areTargetAndFallbackCompatible_(target, fallback); });
}

// --- Building

void TessellatedShapeBuilder::build() {
  PublicCall().translate([&] { build_(); });
}

Owner<TessellatedShapeBuilderResult> TessellatedShapeBuilder::build(TessellatedShapeBuilderTarget::Enum target,
                                                                    TessellatedShapeBuilderFallback::Enum fallback,
                                                                    ElementId const& graphicsStyleId,
                                                                    FunctionId const& callerId) const {
  // The settings come in as arguments and the result goes straight to the caller as an Owner;
  // m_target and m_fallback aren't read here.
  PublicCall const call;
  checkTarget(call, target);
  checkFallback(call, fallback);
  // Two values that are each valid may still not go together; the fallback is the argument named
  // in the report.
  call.checkArgument(areTargetAndFallbackCompatible(target, fallback), "fallback",
                     "This combination of fallback and target parameters cannot be used as a valid combination of "
                     "inputs.");
  return build_(target, fallback, graphicsStyleId, callerId);
}

Owner<TessellatedShapeBuilderResult> TessellatedShapeBuilder::getBuildResult() {
  return PublicCall().translate([&] { return getBuildResult_(); });
}

Owner<MeshFromGeometryOperationResult> TessellatedShapeBuilder::createMeshByExtrusion(OwnerArr<CurveLoop> const& loops,
                                                                                      XYZ const& extrusionDirection,
                                                                                      double extrusionDistance,
                                                                                      ElementId materialId) {
  PublicCall const call;
  // The direction must have a length, since a zero vector gives no way to extrude; the distance is
  // checked apart from it.
  call.checkNotZero(extrusionDirection, "extrusionDirection");
  call.checkArgument(
      isValidThickness_(extrusionDistance), "extrusionDistance",
      "The input value cannot be used as thickness for an extrusion, or blend, or wall layer, or similar "
      "geometric construct.");
  return call.translate(
      [&] { return createMeshByExtrusion_(loops, extrusionDirection, extrusionDistance, materialId); });
}

// --- Faces

TessellatedFace::TessellatedFace(Arr<Arr<XYZ>>& loops, ElementId materialId) {
  // The members are already initialised when constructor_ runs. The array goes on by non-const
  // reference, so constructor_ is free to change the caller's loops.
  PublicCall().translate([&] { constructor_(loops, materialId); });
}
TessellatedFace::TessellatedFace(Arr<XYZ>& loop, ElementId materialId) {
  PublicCall().translate([&] { constructor_(loop, materialId); });
}
Arr<Arr<XYZ>> TessellatedFace::getBoundaryLoops() const {
  return PublicCall().translate([&] { return getBoundaryLoops_(); });
}

// --- Results

AString TessellatedShapeBuilderOutcome::getName(Enum value) {
  PublicCall().checkEnum(::Enum::getNameAsConstChar(value), "value", "TessellatedShapeBuilderOutcome");
  return getName_(value);
}

TessellatedShapeBuilderResult::TessellatedShapeBuilderResult(int numFaceSets) {
  PublicCall().translate([&] { constructor_(numFaceSets); });
}

OwnerArr<GNode> TessellatedShapeBuilderResult::getGeometricalObjects() {
  PublicCall const call;
  // The objects are handed out as owners, so they can be taken only while the flag is set, and the
  // caller has to keep the array it gets.
  call.checkState(m_areObjectsAvailable, "");
  return call.translate([&] { return getGeometricalObjects_(); });
}

int TessellatedShapeBuilderResult::getNumberOfFaceSets() const {
  return PublicCall().translate([&] { return getNumberOfFaceSets_(); });
}

Arr<TessellatedBuildIssue> TessellatedShapeBuilderResult::getIssuesForFaceSet(int setIndex) const {
  PublicCall const call;
  // The index is tested against this result's own face sets, so getIssuesForFaceSet_ can rely on
  // its range.
  call.checkArgument(isFaceSetIndex_(setIndex), "setIndex",
                     "'SetIndex' is a valid face set index for the results stored in 'this'.");
  return call.translate([&] { return getIssuesForFaceSet_(setIndex); });
}

Owner<GPolyMesh> MeshFromGeometryOperationResult::getMesh() {
  PublicCall const call;
  // The Owner passes the mesh to the caller for good, and a call made once the flag is down stops
  // here.
  call.checkState(
      m_isMeshAvailable,
      "The Mesh has already been accessed by a previous GetMesh() call, and is no longer available for use.");
  return call.translate([&] { return getMesh_(); });
}

Arr<MeshFromGeometryOperationIssue::Enum> MeshFromGeometryOperationResult::getIssues() const {
  return PublicCall().translate([&] { return getIssues_(); });
}
