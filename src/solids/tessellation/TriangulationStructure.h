// The triangulations of a shell's faces on their way to one watertight mesh.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

struct TriangulationData {
  Arr<XYZ> m_vertexPoints;
  Arr<int[3]> m_triangleVertIndices;  // as the face is oriented
};

// Vertices of a neighbour that lie within a side of a triangle, in order from its start to its end. All are global indices.
struct InsertionSegment {
  int m_startOutVertRefIdx;
  int m_endOutVertRefIdx;
  Arr<int> m_insertionVerts;
};

// What makes the triangulations of neighbouring faces fit.
struct TriangulationJoiningInfo {
  Arr<InsertionSegment> m_insertionList;
  Arr<int[2]> m_mergeList;  // pairs of vertices that are one point

  Err addInsertionList(int startOutVertRefIdx, int endOutVertRefIdx, Arr<int> const* insertionVerts);
  Err addToMergeList(int outVertRefIdx0, int outVertRefIdx1);
};

// Each vertex of a face has a global index: the k-th one of a face comes k places after all those of the faces before it.
// Triangles keep these indices. Merging makes several of them stand for one vertex, and leaves the others' vertices
// inactive. After a failure the structure is of no more use.
class TriangulationStructure {
 public:
  void clear();
  Err initialize(Arr<TriangulationData> const* faceData);
  Err initializeOneFaceStructure(TriangulationData const* faceData);

  // Splits the triangles that have one of these segments as a side. See InsertVertices.cpp.
  Err insertVertices(Arr<InsertionSegment> const* insertionList);
  // Of vertices that are the same, that with the lowest index stays.
  Err mergeVertices(Arr<int[2]> const* mergeList);
  Err mergeOutVertRefs(int outVertRefIdxToMerge, int targetOutVertRefIdx);
  // What is left, numbered anew.
  Err getTriangulationData(TriangulationData* out) const;

  // Zero, and a report, where there is none.
  XYZ getOutVertRefPosition(int outVertRefIdx) const;

  // Drawing for debugging.
  void debugDrawTriangle(int triIdx) const;
  void debugDrawVertexInsertionsForOneSeg(InsertionSegment const* segment) const;
  void debugDrawTriangulationJoiningInfo(TriangulationJoiningInfo const* joiningInfo) const;

  // The segment along each side of a triangle.
  struct SideInsertion {
    int m_segIdx = -1;        // -1: none
    bool m_reversed = false;  // the side runs from its end to its start
  };
  struct TriangleInsertionInfo {
    int m_triIdx = -1;
    SideInsertion m_sides[3];  // side i starts at corner i
  };
  struct TriSideSplittingInfo : TriangleInsertionInfo {
    int m_firstSideIdx = -1;  // where the triangle is split

    bool hasSplittingVertices() const;
  };
  // The longest side with insertions, the first one of equals.
  int chooseFirstInsertionSide(TriangleInsertionInfo const* info, Arr<InsertionSegment> const* insertionList,
                               int* numSidesWithInsertions) const;
  // Replaces the triangle by a fan about the corner across from the side. What the other two sides still need is left in
  // `remaining`, for the first and the last triangle of the fan.
  Err splitTriangle(TriSideSplittingInfo const* info, Arr<InsertionSegment> const* insertionList,
                    TriSideSplittingInfo (*remaining)[2] = nullptr, Arr<int>* triIndicesAfterSplit = nullptr);

 private:
  struct TriangulationVertex {
    XYZ m_position;
    bool m_active = false;
  };
  struct OutVertRef {
    int m_faceIdx = -1;
    int m_outVIdxForFace = -1;
    bool m_isMergeTarget = false;
  };
  struct TriangulationTriangle {
    int m_outVertRefIdx[3] = {-1, -1, -1};
    bool m_active = false;
  };

  void appendFace(TriangulationData const& data);
  bool isOutVertRefIdx(int i) const { return i >= 0 && i < m_outVertRefs.size(); }
  Err getTrianglesToSplit(Arr<InsertionSegment> const& insertionList, Arr<TriangleInsertionInfo>* infos) const;
  Err checkSplit(TriSideSplittingInfo const* info, Arr<InsertionSegment> const* insertionList) const;
  Err splitAtAllSides(TriangleInsertionInfo const& info, Arr<InsertionSegment> const& insertionList);

  Arr<Arr<TriangulationVertex>> m_faceVerts;
  Arr<OutVertRef> m_outVertRefs;
  Arr<TriangulationTriangle> m_triangles;
};

// The connected components of the graph with these pairs as its edges.
Err collectEquivalenceClasses(Arr<int[2]> const* pairs, OwnerArr<crs::Set<int>>* classes);

// Draws vertices and triangles while they are joined. For a debugger to switch on.
extern bool s_dbgDrawSolidFaceting;
