// Vertices put into a triangulation, which flips make Delaunay again.
#pragma once

#include <vector>

#include "Triangulation/delaunay/MeshLocator.h"
#include "Triangulation/delaunay/PlanarMesh.h"

// Told about what an insertion leaves for a refinement to mend.
class MeshFlaws {
 public:
  virtual ~MeshFlaws() = default;
  // True when a vertex next to the shell edge is too close to it. The triangle of the half-edge is looked at first.
  virtual bool checkEncroachment(int e) = 0;
  virtual void addEncroached(int e) = 0;
  virtual void checkTriangle(int e) = 0;
};

class VertexInserter {
 public:
  enum Result { SUCCESSFUL = 0, ENCROACHING = 1, VIOLATING = 2, DUPLICATE = 3 };

  VertexInserter(PlanarMesh& mesh, MeshLocator& locator) : m_mesh(mesh), m_locator(locator) {}

  // Looks for the place of the vertex from the edge `e`, which then starts at the vertex. One that falls on a shell edge
  // or on another vertex isn't inserted; `e` is that place.
  Result insertsite(int vertex, int& e, MeshFlaws* flaws);
  // Puts the vertex on the edge `e`, which ends there afterwards. Returns the rest of it.
  int divide(int vertex, int e, MeshFlaws* flaws);
  // Takes out a vertex that was just inserted at the origin of `e` and lies inside.
  void removeVertex(int e, MeshFlaws& flaws);

 private:
  void splitTriangle(int vertex, int e);
  int splitEdge(int vertex, int e);
  Result restoreDelaunay(int& e, MeshFlaws* flaws);
  void triangulatepolygon(int base, MeshFlaws& flaws);
  int findBestCorner(int base) const;

  // Of a triangulation that is under way: a diagonal to draw, or, without an end, a base whose side is done.
  struct Step {
    int from, to;
  };

  PlanarMesh& m_mesh;
  MeshLocator& m_locator;
  std::vector<Step> m_steps;
};
