// The steps that all ways of creasing a region share: triangulate, merge what is flat, read off the faces that remain.
#pragma once

#include "Triangulation/creasing/ComputeAutoCreasing.h"
#include "Triangulation/creasing/CreasedPoints.h"
#include "Triangulation/creasing/CreasingMarks.h"
#include "Triangulation/creasing/WingedEdgeDataStructure.h"

class AutoCreasing {
 public:
  // All arrays stay with the caller. Without a version the most recent rules hold.
  AutoCreasing(CreasedPoints const& points, Arr<Arr<int>> const& contours, Arr<int[2]> const& segments,
               ACDiagonalSwapCriteria swapCriteria, AutoCreasingVersion const* version);

  bool validateInput() const;
  // The records, if any, are those of the last points, one each; their corner flags are updated.
  Err makeAutoCreasing(Arr<Arr<Arr<int>>>& subRegions, Arr<int[2]>& innerSegments, bool mergeFixedQuads,
                       OwnerArr<ACCurvedEdgeVertex>* curvedEdgeVertices, bool useExactArithmetic,
                       bool segmentRegionsOnly);

 private:
  Err triangulate(bool useExactArithmetic, Arr<int[3]>& triangles, Arr<int[3]>& neighbours);
  void classifyEdges(bool markQuads);
  void swapDiagonals();
  bool shouldSwap(int e) const;
  Err markCoplanarAutoCreaseEdges();
  Err computeFaceNormals(Arr<XYZ>& normals) const;
  Err removeFlatEdgesAndCollectInnerSegments(Arr<int[2]>& innerSegments);
  Err mergeAlongCurves(OwnerArr<ACCurvedEdgeVertex>& curvedEdgeVertices, bool mergeFixedQuads);
  Err identifySubRegions(Arr<Arr<Arr<int>>>& subRegions) const;

  // The corners of the two triangles beside a diagonal from a to b.
  struct Quad {
    int a, b;
    int c, d;  // to its right and left
  };
  Quad getQuad(int e) const;
  bool isQuadConvexEnough(Quad const& quad, double limit) const;

  CreasedPoints m_points;
  Arr<Arr<int>> const& m_contours;
  Arr<int[2]> const& m_segments;
  ACDiagonalSwapCriteria m_swapCriteria;
  int m_version;
  Owner<WingedEdgeDataStructure> m_faces;
  Arr<int> m_marks;  // a CreasingMark for each edge
};
