// The Delaunay triangulation of points by divide and conquer.
#pragma once

#include <vector>

#include "Triangulation/PlanarMesh.h"
#include "basalt/Arr.h"

// How the given points became vertices, which stand in an order that keeps neighbours close in memory.
struct VertexNumbering {
  std::vector<int> vertexOfPoint;  // equal points share a vertex
  std::vector<int> pointOfVertex;
};

// Fills an empty mesh with the triangulation of at least two different points. Returns whether any two of them are
// equal or nearly so.
bool buildDelaunay(Arr<double[2]> const& points, PlanarMesh& mesh, VertexNumbering& numbering);
