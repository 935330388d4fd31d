// The mesh generator: triangulates points, contains given segments, leaves holes out and refines the triangles.
#pragma once

#include "Triangulation/delaunay/MeshGenIO.h"

class DebugTriangulationDrawer;
class FaceFacetingTriangleTester;

// Throws `VoraltException` when it can't triangulate the input; the output isn't to be used then. May run on several
// threads at once. All decisions are exact, also without `exactArithmetic`, and the drawer is kept for later use. The
// last four arguments may be null, and so may the output for the Voronoi diagram, of which only the size is told.
//
// Points that lose all their triangles to a hole are left out of the output, and added points may take their numbers.
// `duplicatePoints` tells whether points are equal or nearly so, `steinerExhausted` whether the refinement had to stop
// at the limit for added points.
void runVoraltTriangle(MeshGenSwitches const* switches, MeshGenIO const* in, MeshGenIO* out, MeshGenIO* voronoiOut,
                       bool exactArithmetic, bool* duplicatePoints, DebugTriangulationDrawer const* drawer,
                       FaceFacetingTriangleTester const* tester, bool* steinerExhausted);

// Gives back the memory that is kept between runs.
void finishPoolsVoraltTriangle();
