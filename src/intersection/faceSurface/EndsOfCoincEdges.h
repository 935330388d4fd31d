// Boundary points that only an edge in the surface leads to.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class Face;
class Surface;
struct BoundaryPntArrays;

// Where an edge in the surface ends at a corner that reaches into the face, the intersection goes on across the face. The next
// edge tells that place, unless it begins within the tolerance of the surface and leads away from it. Appends what it misses.
Err addEndsOfCoincEdges(Face const& face, Surface const& surface, double vertexEps,
                        crs::Set<Edge const*> const& coincEdges, BoundaryPntArrays pnts);
