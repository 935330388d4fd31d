// What a refinement can't mend, though it would try without end: sharp corners between segments, and places where points
// or segments all but touch.
#pragma once

#include <array>
#include <vector>

#include "Triangulation/delaunay/PlanarMesh.h"

class CornerWatch {
 public:
  explicit CornerWatch(PlanarMesh const& mesh) : m_mesh(mesh), m_segments(mesh.getVertexCount(), GIVEN) {}

  // To be told of each new vertex: the edge that it is about to divide, or none.
  void addVertex(int vertex, int dividedEdge = PlanarMesh::NONE);

  bool isGiven(int vertex) const { return m_segments[vertex][0] == GIVEN[0]; }
  // Whether the edge joins two given points that all but coincide.
  bool isTooShort(int e) const;
  // Whether the triangle lies between segments that all but touch.
  bool isNarrowPlace(int e) const;
  // Whether the angle across from the edge is, also where the coordinates are far larger than the triangle: the rounding of
  // their products would find a vertex too close to a segment however often that is divided.
  bool isObtuse(int e) const;
  // Whether the angle across from the edge, the shortest one of its triangle, has to stay as sharp as it is.
  bool isFixed(int e) const { return isTooShort(e) || cutsCorner(e) || isNarrowPlace(e); }

 private:
  // The ends of the given segment on which a vertex was added.
  using Segment = std::array<int, 2>;
  static constexpr Segment GIVEN = {-2, -2}, INSIDE = {-1, -1};

  bool isInside(int vertex) const { return m_segments[vertex][0] == INSIDE[0]; }
  bool cutsCorner(int e) const;

  PlanarMesh const& m_mesh;
  std::vector<Segment> m_segments;  // for each vertex
};
