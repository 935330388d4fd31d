// Triangles made smaller and better shaped by further vertices.
#pragma once

#include "Triangulation/PlanarMesh.h"

class FaceFacetingTriangleTester;
struct MeshGenSwitches;

// Adds at most as many vertices as the budget allows, -1 for any number, to a Delaunay triangulation whose outer edges
// are constrained. Returns whether all triangles are good.
bool refineMesh(PlanarMesh& mesh, MeshGenSwitches const& switches, FaceFacetingTriangleTester const* tester,
                int budget);
