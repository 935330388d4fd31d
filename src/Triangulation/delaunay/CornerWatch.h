// What no refinement mends, though it would try without end: places where points or segments all but touch, and sharp
// corners where several segments meet.
#pragma once

#include <array>
#include <vector>

#include "Triangulation/delaunay/PlanarMesh.h"

class CornerWatch {
 public:
  explicit CornerWatch(PlanarMesh const& mesh);

  // To be told of each new vertex: the edge that it is about to divide, or none.
  void addVertex(int vertex, int dividedEdge = PlanarMesh::NONE);

  // The distance from the first point to the farthest one.
  double getMeshSize() const { return m_meshSize; }
  // Whether the vertex was added, and on no segment.
  bool isInside(int vertex) const { return m_segments[vertex] == INSIDE; }
  bool isInnerTriangle(int e) const;
  // Whether the triangle is so low that good ones in its place would be far too small. Along a whole segment they would also
  // be far too many: there the size of the mesh counts.
  bool isNarrow(int e, double size = 1) const;
  // Whether the edge joins two segments that meet at a sharp corner with a third one.
  bool cutsCorner(int e) const;

 private:
  // The ends of the given segment on which a vertex was added.
  using Segment = std::array<int, 2>;
  static constexpr Segment GIVEN = {-2, -2}, INSIDE = {-1, -1};

  double getDistance(int a, int b) const;

  PlanarMesh const& m_mesh;
  double m_meshSize = 0;
  std::vector<int> m_segmentCounts;  // for each given vertex
  std::vector<Segment> m_segments;   // for each vertex
};
