// The Delaunay triangulation of points by divide and conquer.
#pragma once

#include <vector>

#include "Triangulation/delaunay/PlanarMesh.h"
#include "Triangulation/delaunay/SiteSorter.h"
#include "basalt/containers/Arr.h"

// Keeps its memory for the next run. The vertices stand in an order that keeps neighbours close in memory.
class DelaunayConstruction {
 public:
  // Fills an empty mesh from at least two different points. Equal ones share a vertex.
  void run(Arr<double[2]> const& points, PlanarMesh& mesh);

  // Whether some points are equal, or nearly so.
  bool hasDuplicates() const { return m_hasDuplicates; }
  int getPointCount() const { return static_cast<int>(m_vertexOfPoint.size()); }
  int getVertexCount() const { return static_cast<int>(m_sites.size()); }
  int getVertexOfPoint(int point) const { return m_vertexOfPoint[point]; }
  int getPointOfVertex(int vertex) const { return m_sites[vertex].index; }

 private:
  void dropDuplicates();
  void numberVertices();

  std::vector<Site> m_sites;
  SiteSorter m_sorter;
  std::vector<int> m_vertexOfPoint;
  bool m_hasDuplicates = false;
};
