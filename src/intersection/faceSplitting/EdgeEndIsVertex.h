// The vertices of a split at the ends of edges.
#pragma once

#include "basalt/Containers.h"

class Edge;
struct VertexInfo2d;

// Whether the end of the edge that is nearer to the parameter is one of the vertices; *index tells which, else -1. The
// vertices know their edges, so that the tolerance doesn't matter.
bool edgeEndIsVertex(Edge const* edge, double param, Arr<VertexInfo2d> const& vertices, double tol,
                     int* index = nullptr);
