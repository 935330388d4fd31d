/*
 * Turns the values of the public enumerations into their names and so decides which values are
 * valid. Each specialization but one passes its value, a list of names and the number of its first
 * enumerator to findName; the one for MeshFromGeometryOperationIssue reads that struct's EnumNames
 * instead. A value without a name gives nullptr, which setResultType in SolidUtils.cpp, for one,
 * hands to checkEnum as false. The lists are read by position, so they have to follow the order of
 * the enumerators. The names have static storage, and callers must not free them.
 */
#include "gensrc/PublicEnums.h"

namespace {

// Names of consecutive values.
template <int N>
char const* findName(int value, int first, char const* const (&names)[N]) {
  // The range test guards the index: with first = 1 and three names, the values 1 to 3 read
  // names[0] to names[2], while 0 and 4 give nullptr. N is deduced from the array, so a name added
  // to a list widens the accepted range with no other change.
  return value >= first && value < first + N ? names[value - first] : nullptr;
}

}

namespace Enum {

template <>
char const* getNameAsConstChar(BRepType::Enum value) {
  static char const* const names[] = {"OpenShell", "Solid", "Void"};
  return findName(value, 0, names);
}

template <>
char const* getNameAsConstChar(BRepBuilderState::Enum value) {
  static char const* const names[] = {"InvalidState", "AcceptingData", "Completed"};
  return findName(value, 0, names);
}

template <>
char const* getNameAsConstChar(BRepBuilderOutcome::Enum value) {
  static char const* const names[] = {"Success", "Failure"};
  return findName(value, 0, names);
}

template <>
char const* getNameAsConstChar(BRepBuilderEdgeGeomType::Enum value) {
  static char const* const names[] = {"LinearEdgeEndPnts3D", "ArcEdge", "GenericCurveEdge"};
  // The enumerators start at 1, hence the 1 here: ArcEdge is 2 and reads names[1]. With 0 it would
  // come out as GenericCurveEdge, and GenericCurveEdge itself would have no name.
  return findName(value, 1, names);
}

template <>
char const* getNameAsConstChar(BRepBuilderSurfaceGeomType::Enum value) {
  static char const* const names[] = {"TavroSurface", "NurbsSurface"};
  return findName(value, 1, names);
}

template <>
char const* getNameAsConstChar(DistributionOfNormals::Enum value) {
  static char const* const names[] = {"AtEachPoint", "OnePerFace", "OnEachFacet"};
  return findName(value, 0, names);
}

template <>
char const* getNameAsConstChar(ExtrusionAnalyzerFaceAlignment::Enum value) {
  static char const* const names[] = {"FullyAligned", "PartiallyAligned", "Unaligned"};
  return findName(value, 0, names);
}

template <>
char const* getNameAsConstChar(ExtrusionAnalyzer::ExtrusionAnalyzerCreateOutcome value) {
  static char const* const names[] = {"EACOSuccess", "EACONotTransverse", "EACOConstructionFailed",
                                      "EACOAnalysisFailed"};
  return findName(value, 0, names);
}

template <>
char const* getNameAsConstChar(FaceIntersectionFaceResult::Enum value) {
  static char const* const names[] = {"Intersecting", "NonIntersecting"};
  return findName(value, 0, names);
}

template <>
char const* getNameAsConstChar(RectangularGridSegmentOrientation::Enum value) {
  static char const* const names[] = {"Vertical", "Horizontal"};
  return findName(value, 0, names);
}

template <>
char const* getNameAsConstChar(SolidCurveIntersectionMode::Enum value) {
  static char const* const names[] = {"CurveSegmentsInside", "CurveSegmentsOutside"};
  return findName(value, 0, names);
}

template <>
char const* getNameAsConstChar(TessellatedShapeBuilderTarget::Enum value) {
  static char const* const names[] = {"Solid", "AnyGeometry", "Mesh"};
  return findName(value, 0, names);
}

template <>
char const* getNameAsConstChar(TessellatedShapeBuilderFallback::Enum value) {
  static char const* const names[] = {"Abort", "Salvage", "Mesh"};
  return findName(value, 0, names);
}

template <>
char const* getNameAsConstChar(TessellatedShapeBuilderOutcome::Enum value) {
  static char const* const names[] = {"Mesh", "Mixed", "Nothing", "Solid", "Sheet"};
  // Also counted from 1: Mesh reads names[0] and Sheet, which is 5, reads names[4], so 0 and 6
  // give nullptr.
  return findName(value, 1, names);
}

template <>
char const* getNameAsConstChar(MeshFromGeometryOperationIssue::Enum value) {
  using Issue = MeshFromGeometryOperationIssue;
  // EnumNames has NumberOfIssueTypes + 1 entries, so <= stays inside it: 14, the count itself,
  // still has a name, and 15 gives nullptr. The pointer from c_str() outlives the call because the
  // strings are static members.
  return value >= 0 && value <= Issue::NumberOfIssueTypes ? Issue::EnumNames[value].c_str() : nullptr;
}

template <>
char const* getNameAsConstChar(TessellatedBuildIssueType::Enum value) {
  // Repeats the enumerators letter for letter, apart from TessellatedBuildIssueType::EnumNames
  // with its shorter texts. A new issue type needs its name at the same position here; if it is
  // left out, the values after it are reported under the names of their successors.
  static char const* const names[] = {"AllFine",
                                      "EmptyFace",
                                      "EmptyLoop",
                                      "TooFewOriginalVertices",
                                      "TooShortOriginalLoopMeshSegment",
                                      "TooShortOriginalLoopGeomSegment",
                                      "LostTooManyLoopVertices",
                                      "OriginalLoopGeomAcuteAngle",
                                      "OriginalLoopMeshAcuteAngle",
                                      "LostAllLoops",
                                      "NonPlanarFace",
                                      "OriginalPointsTooFarFromTheirPlane",
                                      "TooSmallVertexSegementDistInOriginalLoop",
                                      "LoopOnBestFitSelfIntersects",
                                      "IntersectingOriginalLoops",
                                      "FaceWithIslands",
                                      "OriginalLoopsProximity",
                                      "OuterLoopIsNotFirst",
                                      "DegenOriginalLoop",
                                      "InconsistentInnerOuterOriginalLoopCCW",
                                      "EdgeTwiceUsedByFace",
                                      "NonManifoldEdge",
                                      "OverlappingAdjacentFaces",
                                      "PartitionPointsTooFarFromTrueEdge",
                                      "EdgeTraversalForFlip",
                                      "InconsitentMultiEdgeTraversalForFlip",
                                      "TooSmallVertexSegementDistInFinalLoop",
                                      "InternalUtilityError",
                                      "InternalError",
                                      "InternalLightError",
                                      "InternalMissingError",
                                      "UnarticulatedNonManifoldEdge",
                                      "NotSetYet",
                                      "NumberOfIssueTypes"};
  // The list ends with the count, so NumberOfIssueTypes (33) has a name too, and 34 is the first
  // value above the range.
  return findName(value, 0, names);
}

}
