// The parts of a triangulation that lie outside its domain.
#pragma once

#include "Triangulation/delaunay/MeshLocator.h"
#include "Triangulation/delaunay/PlanarMesh.h"

// Of the boundary, where no segment gives another one.
static constexpr int BOUNDARY_MARK = 1;

// Marks the edge and its ends, unless they have a mark.
void markBoundary(PlanarMesh& mesh, int e);

// Removes all triangles that can be reached from outside the hull or from one of the points without crossing a shell
// edge, and the vertices that have lost all their triangles.
void carveHoles(PlanarMesh& mesh, MeshLocator& locator, double const* holePoints, int holeCount);
