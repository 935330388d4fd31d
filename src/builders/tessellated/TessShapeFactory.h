// The engine behind the builder of face sets: keeps the closed sets and builds solids, open shells and a mesh from them.
#pragma once

#include "basalt/Containers.h"
#include "builders/tessellated/TessFaceDesc.h"
#include "builders/tessellated/TessellatedBuildIssue.h"
#include "pictor/nodes/GNode.h"

class ADumpContext;

class TessShapeFactory {
 public:
  enum Mode : int {
    SOLIDS_ONLY = 0,
    GEOMETRY_OR_MESH = 1,  // geometry where possible, a mesh of the rest
    MESH_ONLY = 2,
  };

  explicit TessShapeFactory(AString const* logName = nullptr, AString const* logFileName = nullptr);

  // Takes the faces over. An empty set is refused.
  Err addFaceSet(Arr<TessFaceDesc>& faces);
  void clear() { m_faceSets.clear(); }

  // Appends at most one body and one mesh to the nodes. The issues are counted for each set. Without log names the
  // factory's own are used.
  Err build(Mode mode, OwnerArr<GNode>& nodes, bool& hasInvalidData, bool& areSolidsExpected,
            Arr<Arr<TessellatedBuildIssue>>& issues, AString const* logName = nullptr,
            AString const* logFileName = nullptr) const;

  Arr<Arr<TessFaceDesc>> const& getFaceSets() const { return m_faceSets; }
  AString const& getLogName() const { return m_logName; }
  AString const& getLogFileName() const { return m_logFileName; }
  void dump(ADumpContext& context) const;

  // They find nothing wrong and change nothing.
  static int checkPlanarFaceBoundary(Arr<Arr<XYZ>> const&) { return 0; }
  static int healPlanarFaceBoundary(Arr<Arr<XYZ>>&) { return 0; }

 private:
  void getOutputSizeEstimates(int64_t& geometrySize, int64_t& meshSize) const;  // in bytes, roughly
  // Turns to the mesh when only the geometry would be too big.
  Err checkOutputSize(Mode& mode) const;

  Arr<Arr<TessFaceDesc>> m_faceSets;
  AString m_logName;
  AString m_logFileName;
};
