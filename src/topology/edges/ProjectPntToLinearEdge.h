// Projection onto straight edges.
#pragma once

#include "basalt/Codes.h"

class Edge;
struct EdgePnt;

// As Edge::projectPnt, for an edge that is the straight line from p0 to p1. Outputs may be null.
Err projectPntToLinearEdge(Edge const* edge, double const* p0, double const* p1, double const* pnt, double* t,
                           EdgePnt* edgePnt, double* dist);
