// The parts of a triangulation that lie outside its domain.
#pragma once

#include "Triangulation/delaunay/PlanarMesh.h"
#include "basalt/containers/Arr.h"

// Removes all triangles that can be reached from outside or from one of the points without crossing a constrained edge.
void carveMesh(PlanarMesh& mesh, Arr<double[2]> const& holePoints);
