// Triangles made smaller and better shaped by further vertices.
#pragma once

#include "Triangulation/delaunay/MeshLocator.h"
#include "Triangulation/delaunay/PlanarMesh.h"

class FaceFacetingTriangleTester;
struct MeshGenSwitches;

// Adds vertices to a Delaunay triangulation whose outer edges are shell edges, at most as many as the budget allows; a
// negative one has no end. Returns whether something was left to do when the budget was spent. Throws `VoraltException`
// when the triangles become ever smaller: sharp corners and points that nearly coincide do that, unless they are spared.
bool refineMesh(PlanarMesh& mesh, MeshLocator& locator, MeshGenSwitches const& switches,
                FaceFacetingTriangleTester const* tester, int budget, bool sparesCorners);
