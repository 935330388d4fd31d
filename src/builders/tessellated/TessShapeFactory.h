// The engine behind the builder of face sets: keeps the closed sets and builds solids, open shells and a mesh from them.
#pragma once

#include "basalt/Containers.h"
#include "builders/tessellated/TessFaceDesc.h"
#include "builders/tessellated/TessellatedBuildIssue.h"
#include "pictor/nodes/GNode.h"

class ADumpContext;
class GGroup;
class GPolyMesh;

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

  // The walls that the polylines, given by the numbers of their points, leave when they move along the vector. No caps.
  // Faulty pieces are left out and flagged; when nothing remains there is no mesh. ERR_BAD_ARGUMENTS: no points, no
  // polylines or too short a vector.
  static Err extrudePolylinesIntoPolymesh(Arr<double[3]> const& points, Arr<Arr<int>> const& polylines,
                                          double const* extrusionVector, Owner<GPolyMesh>& mesh, ElementId materialId,
                                          bool* hasBadData = nullptr);

  // One line for each side of the loops, or with shared edges one for all faces that meet there. ERR_BAD_ARGUMENTS: there
  // is none, and the group is empty.
  static Err constructWireFrameForFaceSet(Arr<TessFaceDesc> const& faceSet, Owner<GGroup>& wireFrame,
                                          bool withSharedEdges);

  // Reads polygons from a text file, for looking into problems: as a face set, or as nodes to be drawn. Exactly one
  // output must be given. Marked vertices are drawn only on request. ERR_NONE_FOUND: no file name.
  static Err dbgReadFaceSetOrCurvesFromVertexFile(AString const& fileName, bool withVertices,
                                                  Arr<TessFaceDesc>* faceSet, OwnerArr<GNode>* nodes);

 private:
  void getOutputSizeEstimates(int64_t& geometrySize, int64_t& meshSize) const;  // in bytes, roughly
  // Turns to the mesh when only the geometry would be too big.
  Err checkOutputSize(Mode& mode) const;

  Arr<Arr<TessFaceDesc>> m_faceSets;
  AString m_logName;
  AString m_logFileName;
};
