// What no refinement mends, though it would try without end: places where points or segments all but touch, and sharp
// corners where several segments meet.
#pragma once

#include <array>
#include <cstddef>
#include <vector>

#include "Triangulation/delaunay/PlanarMesh.h"

class CornerWatch {
 public:
  explicit CornerWatch(PlanarMesh const& mesh);

  // To be told of each new vertex: the edge that it is about to divide, or none.
  void addVertex(int vertex, int dividedEdge = PlanarMesh::NONE);

  // Whether all corners were added, and on no segment.
  bool isInnerTriangle(int e) const;
  // Whether the corner across from the edge all but lies on it and can't go. To clear the whole segment of it would take far
  // too many pieces: the size of the mesh counts, and once there are many pieces, a thousand times that size. Else strips
  // that are a little wider would still get triangles as small as they are narrow.
  bool isTouched(int e) const {
    bool const hasManyPieces = m_numDivisions > 50 * m_segmentCounts.size();
    return !isInside(m_mesh.apex(e)) && isNarrow(e, hasManyPieces ? 1000 * m_meshSize : m_meshSize);
  }
  // Whether no refinement gives the triangle a better shape. The edge is its shortest one: where it ends at a vertex added
  // inside, refinement itself made it so short.
  bool staysSharp(int e) const {
    return !isInside(m_mesh.origin(e)) && !isInside(m_mesh.destination(e)) && (isNarrow(e, 1) || cutsCorner(e));
  }

 private:
  bool isInside(int vertex) const { return m_segments[vertex] == INSIDE; }
  // Whether the triangle is so low, at this size, that good ones in its place would be far too small.
  bool isNarrow(int e, double size) const;
  // Whether the edge joins two segments that meet at a sharp corner with a third one.
  bool cutsCorner(int e) const;

  // The ends of the given segment on which a vertex was added.
  using Segment = std::array<int, 2>;
  static constexpr Segment GIVEN = {-2, -2}, INSIDE = {-1, -1};

  double getDistance(int a, int b) const;

  PlanarMesh const& m_mesh;
  double m_meshSize = 1;             // at least; from the first point to the farthest one
  std::size_t m_numDivisions = 0;    // of segments
  std::vector<int> m_segmentCounts;  // for each given vertex
  std::vector<Segment> m_segments;   // for each vertex
};
