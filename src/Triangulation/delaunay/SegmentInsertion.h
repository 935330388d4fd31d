// Segments put into a Delaunay triangulation as chains of shell edges.
#pragma once

#include <vector>

#include "Triangulation/delaunay/PlanarMesh.h"
#include "Triangulation/delaunay/VertexInserter.h"

// For a mesh that fills its convex hull. The edges beside the segments stay Delaunay. Segments that cross get a common
// vertex there. Where rounding leaves no room for one, one of them is led over the vertex that is in the way.
class SegmentInserter {
 public:
  SegmentInserter(PlanarMesh& mesh, VertexInserter& vertexInserter) : m_mesh(mesh), m_vertexInserter(vertexInserter) {}

  void insertsegment(int from, int to, int mark);
  int getAddedVertexCount() const { return m_addedVertexCount; }

 private:
  enum Direction { WITHIN = 0, ALONG_LEFT = 1, ALONG_RIGHT = 2 };

  struct Piece {
    int from, to, mark;
  };

  void insertPiece(int from, int to, int mark);
  bool scoutsegment(int& e, int to, int mark);
  Direction finddirection(int& e, int to) const;
  void segmentintersection(int crossed, Piece const& piece);
  bool seesCorner(int e, double const* point) const;
  bool share(int crossed, Piece const& piece, bool mustShare);
  double getRounding(int a, int b) const;
  void leadOver(int vertex, Piece const& piece);
  double getDistance(int vertex, int from, int to) const;
  void releaseShellEdge(int e);
  void constrainededge(int e, int to, int mark);
  int findShellEdge(int e, int to) const;
  void delaunayfixup(int e, bool isLeftOfSegment);
  void insertShellEdge(int e, int mark);

  PlanarMesh& m_mesh;
  VertexInserter& m_vertexInserter;
  std::vector<Piece> m_pieces;  // still to be inserted, the last one first
  std::vector<int> m_suspects;
  int m_addedVertexCount = 0;
  int m_crossingsLeft = 0;
};
