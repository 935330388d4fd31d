#include "builders/tessellated/TessellatedBuildIssue.h"

AString const TessellatedBuildIssueType::EnumNames[] = {
    "AllFine",
    "EmptyFace",
    "EmptyLoop",
    "TooFewOrigVertices",
    "TooShortOrigLoopMeshSegment",
    "TooShortOrigLoopGeomSegment",
    "LostTooManyLoopVertices",
    "OrigLoopGeomAcuteAngle",
    "OrigLoopMeshAcuteAngle",
    "LostAllLoops",
    "NonPlanarFace",
    "OrigPointsTooFarFromTheirPlane",
    "TooSmallVertexSegementDistInOrigLoop",
    "LoopOnBestFitSelfIntersects",
    "IntersectingOrigLoops",
    "FaceWithIslands",
    "OrigLoopsProximity",
    "OuterLoopIsNotFirst",
    "DegenOrigLoop",
    "InconsistentInnerOuterOrigLoopCCW",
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
    "NumberOfIssueTypes",
};

bool TessellatedBuildIssueType::makesUnusable(Enum type) {
  switch (type) {
    case AllFine:
    case EmptyFace:
    case EmptyLoop:
    case LostAllLoops:
    case InconsistentInnerOuterOriginalLoopCCW:
    case InternalLightError:
    case NotSetYet:
      return false;
    default:
      return true;
  }
}

bool TessellatedBuildIssueType::reportToDataSource(Enum type) { return type > AllFine && type <= NumberOfIssueTypes; }

void TessellatedBuildIssueType::setAsInternalName(Enum type, AString& name) { name = EnumNames[type]; }

void TessellatedBuildIssue::setType_(TessellatedBuildIssueType::Enum type) {
  if (type == m_type) return;
  m_type = type;
  m_numberEncountered = 0;
}

bool TessellatedBuildIssue::isValidIssue_() const {
  return m_type > TessellatedBuildIssueType::AllFine && m_type < TessellatedBuildIssueType::NotSetYet &&
         m_faceSetIndex >= 0 && m_numberEncountered >= 1;
}

bool TessellatedBuildIssue::makesDataUnusable_() const {
  return isValidIssue_() && TessellatedBuildIssueType::makesUnusable(m_type);
}

bool TessellatedBuildIssue::reportIssueToDataSource_() const {
  return isValidIssue_() && TessellatedBuildIssueType::reportToDataSource(m_type);
}

AString TessellatedBuildIssue::getIssueDescription_() const {
  constexpr int ID_TESS_BUILD_ISSUE_MSG = 54132;
  if (!isValidIssue_()) return AString();
  AString name;
  TessellatedBuildIssueType::setAsInternalName(m_type, name);
  return AString::formatRes(ID_TESS_BUILD_ISSUE_MSG, name.c_str(), m_numberEncountered, m_faceSetIndex);
}
