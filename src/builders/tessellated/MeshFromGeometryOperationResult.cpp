#include "builders/tessellated/MeshFromGeometryOperationResult.h"

#include "basalt/Debug.h"

AString const MeshFromGeometryOperationIssue::EnumNames[] = {
    "AllFine",
    "NoUsableCurveLoopsInInput",
    "MissingCurveLoopsInInput",
    "EmptyCurveLoopsInInput",
    "CurveLoopsWithoutCurvesInInput",
    "NonPlanarProfileLoop",
    "InputCurveLoopProblemWithFallback",
    "InputCurveLoopWrongOpenFlag",
    "NonContinuousInputCurveLoop",
    "MissingCurvesInInputLoop",
    "InternalUtilityError",
    "InternalMissingError",
    "InternalError",
    "NotSetYet",
    "NumberOfIssueTypes",
};

AString MeshFromGeometryOperationIssue::getIssueDescription_(Enum issue) { return EnumNames[issue]; }

void MeshFromGeometryOperationResult::set(bool hasInvalidData, bool tessellated, Owner<GPolyMesh>& mesh) {
  m_hasInvalidData = hasInvalidData;
  m_tessellated = tessellated;
  m_mesh = std::move(mesh);
  m_isMeshAvailable = true;
}

Owner<GPolyMesh> MeshFromGeometryOperationResult::getMesh_() {
  m_isMeshAvailable = false;
  return std::move(m_mesh);
}

void MeshFromGeometryOperationResult::dump(ADumpContext& context) const {
  context.printf("MeshFromGeometryOperationResult - polymesh = %d\n", m_mesh ? 1 : 0);
  context.printf("   hasInvalidData=%d, tessellated=%d, isMeshAvailable\n", m_hasInvalidData, m_tessellated);
  context.printf("issues\n");
  for (int i = 0; i < m_issues.size(); ++i)
    context.printf("      %d) %d->'%s'\n", i, m_issues[i],
                   MeshFromGeometryOperationIssue::getIssueDescription_(m_issues[i]).c_str());
}
