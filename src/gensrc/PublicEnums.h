// The enumerations of the public interface. Each is nested in a struct of its name; a value is valid exactly when
// Enum::getNameAsConstChar has a name for it.
#pragma once

#include "basalt/Text.h"
#include "solids/analysis/ExtrusionAnalyzer.h"

// The struct keeps the enumerators apart from those of the other enumerations: Solid also occurs
// in TessellatedShapeBuilderTarget and TessellatedShapeBuilderOutcome. The enum inside is
// unscoped, so its values convert to int without a cast, as the calls of findName need. Its fixed
// underlying type makes a cast from any int well defined, so a value without a name can be tested
// and rejected.
struct BRepType {
  enum Enum : int {
    OpenShell = 0,
    Solid,
    Void,
  };
};

struct BRepBuilderState {
  enum Enum : int {
    InvalidState = 0,
    AcceptingData,
    Completed,
  };
};

struct BRepBuilderOutcome {
  enum Enum : int {
    Success = 0,
    Failure,
  };
};

// Starts at 1, so a zero value is not valid. The start has to agree with the first value passed to
// findName in PublicEnums.cpp.
struct BRepBuilderEdgeGeomType {
  enum Enum : int {
    LinearEdgeEndPnts3D = 1,
    ArcEdge,
    GenericCurveEdge,
  };
};

struct BRepBuilderSurfaceGeomType {
  enum Enum : int {
    TavroSurface = 1,
    NurbsSurface,
  };
};

struct DistributionOfNormals {
  enum Enum : int {
    AtEachPoint = 0,
    OnePerFace,
    OnEachFacet,
  };
};

struct FaceIntersectionFaceResult {
  enum Enum : int {
    Intersecting = 0,
    NonIntersecting,
  };
};

struct RectangularGridSegmentOrientation {
  enum Enum : int {
    Vertical = 0,
    Horizontal,
  };
};

struct SolidCurveIntersectionMode {
  enum Enum : int {
    CurveSegmentsInside = 0,
    CurveSegmentsOutside,
  };
};

struct TessellatedShapeBuilderTarget {
  enum Enum : int {
    Solid = 0,
    AnyGeometry,
    Mesh,
  };
};

struct TessellatedShapeBuilderFallback {
  enum Enum : int {
    Abort = 0,
    Salvage,
    Mesh,
  };
};

// Can't be converted to or from TessellatedShapeBuilderTarget by number: Solid is 0 there and 4
// here, Mesh is 2 there and 1 here.
struct TessellatedShapeBuilderOutcome {
  enum Enum : int {
    Mesh = 1,
    Mixed,
    Nothing,
    Solid,
    Sheet,
  };
  static AString getName(Enum value);
  static AString getName_(Enum value);
};

struct MeshFromGeometryOperationIssue {
  enum Enum : int {
    AllFine = 0,
    NoUsableCurveLoopsInInput,
    MissingCurveLoopsInInput,
    EmptyCurveLoopsInInput,
    CurveLoopsWithoutCurvesInInput,
    NonPlanarProfileLoop,
    InputCurveLoopProblemWithFallback,
    InputCurveLoopWrongOpenFlag,
    NonContinuousInputCurveLoop,
    MissingCurvesInInputLoop,
    InternalUtilityError,
    InternalMissingError,
    InternalError,
    NotSetYet,
    // Has to stay last: its value, 14, is the number of enumerators before it and sets the size of
    // EnumNames.
    NumberOfIssueTypes,
  };
  // One entry more than there are issue types, so that the count has a name as well.
  // getNameAsConstChar uses the value as the index, which ties the order of the entries to that of
  // the enumerators.
  static AString const EnumNames[NumberOfIssueTypes + 1];
  static AString getIssueDescription(Enum issue);
  static AString getIssueDescription_(Enum issue);
};

struct TessellatedBuildIssueType {
  enum Enum : int {
    AllFine = 0,
    EmptyFace,
    EmptyLoop,
    TooFewOriginalVertices,
    TooShortOriginalLoopMeshSegment,
    TooShortOriginalLoopGeomSegment,
    LostTooManyLoopVertices,
    OriginalLoopGeomAcuteAngle,
    OriginalLoopMeshAcuteAngle,
    LostAllLoops,
    NonPlanarFace,
    OriginalPointsTooFarFromTheirPlane,
    TooSmallVertexSegementDistInOriginalLoop,
    LoopOnBestFitSelfIntersects,
    IntersectingOriginalLoops,
    FaceWithIslands,
    OriginalLoopsProximity,
    OuterLoopIsNotFirst,
    DegenOriginalLoop,
    InconsistentInnerOuterOriginalLoopCCW,
    EdgeTwiceUsedByFace,
    NonManifoldEdge,
    OverlappingAdjacentFaces,
    PartitionPointsTooFarFromTrueEdge,
    EdgeTraversalForFlip,
    InconsitentMultiEdgeTraversalForFlip,
    TooSmallVertexSegementDistInFinalLoop,
    InternalUtilityError,
    InternalError,
    InternalLightError,
    InternalMissingError,
    UnarticulatedNonManifoldEdge,
    NotSetYet,
    // Stays last for the same reason; its value is 33. A type added before it needs an entry in
    // EnumNames and one in the list in PublicEnums.cpp.
    NumberOfIssueTypes,
  };
  static AString const EnumNames[NumberOfIssueTypes + 1];  // shorter than those of the values
  static bool makesUnusable(Enum type);
  static bool reportToDataSource(Enum type);
  static void setAsInternalName(Enum type, AString& name);
};

namespace Enum {

// An explicit specialization has to be declared before the first use that would instantiate the
// primary template; otherwise the program is ill-formed, and the compiler need not report it. A
// new enumeration therefore needs a declaration here besides its definition in PublicEnums.cpp.
template <>
char const* getNameAsConstChar(BRepType::Enum value);
template <>
char const* getNameAsConstChar(BRepBuilderState::Enum value);
template <>
char const* getNameAsConstChar(BRepBuilderOutcome::Enum value);
template <>
char const* getNameAsConstChar(BRepBuilderEdgeGeomType::Enum value);
template <>
char const* getNameAsConstChar(BRepBuilderSurfaceGeomType::Enum value);
template <>
char const* getNameAsConstChar(DistributionOfNormals::Enum value);
template <>
char const* getNameAsConstChar(ExtrusionAnalyzerFaceAlignment::Enum value);
// Nested in the class ExtrusionAnalyzer itself, so naming it takes the full class definition, not
// just a forward declaration.
template <>
char const* getNameAsConstChar(ExtrusionAnalyzer::ExtrusionAnalyzerCreateOutcome value);
template <>
char const* getNameAsConstChar(FaceIntersectionFaceResult::Enum value);
template <>
char const* getNameAsConstChar(RectangularGridSegmentOrientation::Enum value);
template <>
char const* getNameAsConstChar(SolidCurveIntersectionMode::Enum value);
template <>
char const* getNameAsConstChar(TessellatedShapeBuilderTarget::Enum value);
template <>
char const* getNameAsConstChar(TessellatedShapeBuilderFallback::Enum value);
template <>
char const* getNameAsConstChar(TessellatedShapeBuilderOutcome::Enum value);
template <>
char const* getNameAsConstChar(MeshFromGeometryOperationIssue::Enum value);
template <>
char const* getNameAsConstChar(TessellatedBuildIssueType::Enum value);

}
