// The Delaunay triangulation of points by divide and conquer.
#pragma once

#include <vector>

#include "Triangulation/delaunay/PlanarMesh.h"
#include "Triangulation/delaunay/SiteSorter.h"

// Keeps its memory for the next run.
class DelaunayConstruction {
 public:
  // Adds the edges between the vertices of a mesh that has none. Cuts them in two halves from left to right, those from
  // below to above, and so on: that decides between the diagonals of points on a circle. Of vertices in one place only
  // one gets edges.
  void run(PlanarMesh& mesh, MeshRandom& random);

  // Whether some vertices share their place, or nearly so.
  bool hasDuplicates() const { return m_hasDuplicates; }
  // The vertex with edges that has the place of this one.
  int getTwin(int vertex) const { return m_twins.empty() ? vertex : m_twins[vertex]; }

 private:
  void dropDuplicates(int vertexCount);

  std::vector<Site> m_sites;
  std::vector<int> m_twins;  // for each vertex, if any has one
  bool m_hasDuplicates = false;
};
