// The way to the place of a point in a triangulation.
#pragma once

#include "Triangulation/delaunay/MeshRandom.h"
#include "Triangulation/delaunay/PlanarMesh.h"

struct MeshPlace {
  enum Kind { IN_TRIANGLE = 0, ON_EDGE = 1, ON_VERTEX = 2, OUTSIDE = 3 };

  Kind kind;
  // The triangle left of it holds the point, which lies on the edge or at its origin if the kind says so. Outside, it is
  // the edge of the mesh beyond which the point lies.
  int edge;
};

class MeshLocator {
 public:
  MeshLocator(PlanarMesh const& mesh, MeshRandom& random) : m_mesh(mesh), m_random(random) {}

  // Tries some edges at random, the one found last and the given one, and walks from the nearest.
  MeshPlace locatePoint(PlanarMesh::Point const& point, int start);
  // From an edge that has the point to its left or on it.
  MeshPlace walkToPoint(PlanarMesh::Point const& point, int start) const;
  void remember(int e) { m_recent = e; }

 private:
  PlanarMesh const& m_mesh;
  MeshRandom& m_random;
  int m_recent = PlanarMesh::NONE;
  int m_sampleCount = 1;
};
