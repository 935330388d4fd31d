// From triangles in the parameter plane to facets in space.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class FacetCntrl;
class FacetedTopology;
class Surface;
class Triangulation;
struct FacetingInfo;
struct TriInputBndInfo;

// Appends a triangulated component of a face. The rows of the triangles count the points from 1. The boundary info of the
// component goes with every component but the first, while an info is filled.
Err buildFacets(Arr<double[2]> const* uvs, Arr<int[3]> const* triangles, Face const* face,
                Owner<Triangulation> const* triangulation, FacetCntrl const& cntrl, Owner<FacetedTopology>& topology,
                FacetingInfo* info, TriInputBndInfo const* componentBndInfo);

// Whether the parameter plane must be stretched further before it is triangulated: in which direction, and how much.
bool useExtraStretch(int code, Surface const* surface, double const factors[2], int* direction, double* ratio);
