// Segments that a triangulation must contain.
#pragma once

#include <vector>

#include "Triangulation/MeshCavity.h"
#include "Triangulation/PlanarMesh.h"

// Makes each segment a chain of constrained edges of a triangulation that fills its convex hull, and keeps the other
// edges Delaunay. Segments that cross get a common vertex there.
class SegmentInserter {
 public:
  explicit SegmentInserter(PlanarMesh& mesh);

  void insert(int from, int to, int mark);
  int getAddedVertexCount() const { return m_addedVertexCount; }

 private:
  struct Start {
    int edge;           // leads to the next vertex on the way, or
    bool isWayBlocked;  // is the first one in the way, from the right of it to the left
  };
  Start findStart(int from, int to) const;
  int findCrossed(int from, int to, int firstCrossed);
  int makeCrossing(int from, int to, int crossed);
  int bend(int e);
  int digChannel();
  void triangulateBeside(int base);
  void restoreDelaunay();
  void leaveEdge(int e);

  PlanarMesh& m_mesh;
  MeshCavity m_cavity;
  // A half-edge that starts at each vertex. Where the mesh ends at the vertex, it is the one whose other side is
  // outside, so that all others follow counter-clockwise.
  std::vector<int> m_edgeOfVertex;
  std::vector<int> m_crossed, m_suspects;
  int m_addedVertexCount = 0;
};
