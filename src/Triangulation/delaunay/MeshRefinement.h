// Triangles made smaller and better shaped by further vertices.
#pragma once

#include "Triangulation/delaunay/PlanarMesh.h"

class FaceFacetingTriangleTester;
struct MeshGenSwitches;

// Adds at most as many vertices as the budget allows to a Delaunay triangulation whose outer edges are constrained.
// Returns whether all triangles are good. The budget -1 stands for half a million: if they are used up, it throws
// `VoraltException`.
bool refineMesh(PlanarMesh& mesh, MeshGenSwitches const& switches, FaceFacetingTriangleTester const* tester,
                int budget);
