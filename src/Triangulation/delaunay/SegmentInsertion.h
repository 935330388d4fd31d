// Segments that a triangulation must contain.
#pragma once

#include <vector>

#include "Triangulation/delaunay/MeshCavity.h"
#include "Triangulation/delaunay/PlanarMesh.h"

// Makes each segment a chain of constrained edges of a triangulation that fills its convex hull, and keeps the other
// edges Delaunay. Segments that cross get a common vertex there.
class SegmentInserter {
 public:
  // How near to each other an edge and the end of a segment, or two crossings, count as one point. A radial move of all
  // points that was made to avoid special cases puts up to this distance between a line and a point on it.
  static constexpr double TOUCHING = 2e-7;

  explicit SegmentInserter(PlanarMesh& mesh);

  void insert(int from, int to, int mark);
  // Leads segments over all vertices that all but lie on them: a refinement would have to divide them there into
  // ever smaller parts.
  void joinTouching();
  int getAddedVertexCount() const { return m_addedVertexCount; }

 private:
  struct Start {
    int edge;           // leads to the next vertex on the way, or
    bool isWayBlocked;  // is the first one in the way, from the right of it to the left
  };
  struct Piece {
    int from, to, mark;
  };
  void insertPieces();
  Start findStart(int from, int to) const;
  int findCrossed(int from, int to, int firstCrossed);
  void cross(Piece const& piece, int crossed);
  void part(Piece const& piece, int vertex);
  double getDistance(int e, int vertex) const;
  bool isBetweenEnds(int e, int vertex) const;
  void bend(int e, int vertex);
  int addCrossing(int e, double t);
  int digChannel();
  void triangulateBeside(int base);
  void restoreDelaunay();
  void leaveEdge(int e);

  PlanarMesh& m_mesh;
  MeshCavity m_cavity;
  // A half-edge that starts at each vertex. Where the mesh ends at the vertex, it is the one whose other side is
  // outside, so that all others follow counter-clockwise.
  std::vector<int> m_edgeOfVertex;
  std::vector<Piece> m_pieces;  // of segments, still to be inserted, the last one first
  std::vector<int> m_crossed, m_suspects;
  int m_addedVertexCount = 0;
};
