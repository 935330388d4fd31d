// What came of a mesh that was to be extruded from loops of curves.
#pragma once

#include "basalt/Containers.h"
#include "gensrc/PublicEnums.h"
#include "pictor/nodes/GPolyMesh.h"

class ADumpContext;

class MeshFromGeometryOperationResult : public ReferenceableClass {
 public:
  // Takes the mesh over.
  void set(bool hasInvalidData, bool tessellated, Owner<GPolyMesh>& mesh);
  void dump(ADumpContext& context) const;

  Owner<GPolyMesh> getMesh();  // once
  bool getHasInvalidData() const { return m_hasInvalidData; }
  bool getTessellated() const { return m_tessellated; }
  bool getIsMeshAvailable() const { return m_isMeshAvailable; }
  Arr<MeshFromGeometryOperationIssue::Enum> getIssues() const;
  Arr<MeshFromGeometryOperationIssue::Enum>& getIssues() { return m_issues; }

 private:
  Owner<GPolyMesh> getMesh_();
  Arr<MeshFromGeometryOperationIssue::Enum> getIssues_() const { return m_issues; }

  Owner<GPolyMesh> m_mesh;
  bool m_hasInvalidData = false;
  bool m_tessellated = false;
  bool m_isMeshAvailable = false;
  Arr<MeshFromGeometryOperationIssue::Enum> m_issues;
};
