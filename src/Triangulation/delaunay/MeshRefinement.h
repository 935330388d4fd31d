// Triangles made smaller and better shaped by further vertices.
#pragma once

#include "Triangulation/delaunay/MeshLocator.h"
#include "Triangulation/delaunay/PlanarMesh.h"

class FaceFacetingTriangleTester;
struct MeshGenSwitches;

// Adds vertices to a Delaunay triangulation whose outer edges are shell edges, at most as many as the budget allows; a
// negative one has no end. Returns whether something was left to do when the budget was spent. Sharp corners and narrow
// places keep angles that no refinement mends. Throws `VoraltException` when the smallest angle can't be had anywhere else
// either, or when the mesh would get too large.
bool refineMesh(PlanarMesh& mesh, MeshLocator& locator, MeshGenSwitches const& switches,
                FaceFacetingTriangleTester const* tester, int budget);
