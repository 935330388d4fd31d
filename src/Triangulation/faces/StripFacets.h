// The facets of a face from triangles in its parameter plane.
#pragma once

#include "basalt/Containers.h"

class Face;
class FacetedTopology;

// Triangles number the points from 0 and run counter-clockwise in the parameter plane; the facets run so about the normal of
// the face. Replaces what the topology holds. False without points or triangles.
bool createFacetedTopology(Face const* face, Arr<double[2]> const* uvPoints, Arr<int[3]> const* triangles,
                           FacetedTopology* topology);
