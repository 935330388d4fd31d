// Checks for developers of the strips.
#pragma once

#include "basalt/Containers.h"

class Face;
class FacetedTopology;

// All off. To be set in a debugger.
extern bool dbgDrawMeshedFace;
extern bool dbgDumpMeshedFace;
extern bool dbgCheckStrips;
extern bool dbgCheckMeshedFaceTolerance;

// Whether the points are near the face and the facets refer to points.
bool facetedTopolSanityCheck(Face const* face, FacetedTopology const* topology);
void dumpFacetedTopology(FacetedTopology const* topology);
// Whether the points lie in the envelope of the face.
bool sanityCheckForUvArr(Face const* face, Arr<double[2]> const* uvPoints, double tolerance);
// Whether the triangles run counter-clockwise and refer to points.
bool checkUvTriangles(Arr<double[2]> const* points, Arr<int[3]> const* triangles);
