// Whether a point is an end of an edge, and whether an edge is too short to be one.
#pragma once

#include "basalt/Codes.h"
#include "intersection/WhichEnd.h"

class Edge;
class TessEpsCntrl;
struct EdgePnt;

// The end of the edge that lies within tol of the point; the start when both do. endDist takes the distance to the nearer
// end, 1e30 after bad input.
WhichEnd isEndpointOfEdge(double const* pnt, Edge const* edge, double tol, double* endDist = nullptr);
// For the edge's point at a parameter, which itself is not compared with 0 and 1.
WhichEnd isEndpointOfEdge(double param, Edge const* edge, double tol, double* endDist = nullptr);
// For a point known on the face of a side; -1: side 0 if it has a face, else side 1.
WhichEnd isEndpointOfEdge(EdgePnt const& pnt, Edge const* edge, double tol, int side, double* endDist = nullptr);

// Whether the edge is shorter than the short-curve tolerance; no tolerances: the default ones. The length is computed
// only for edges whose ends are near each other, and is 0 for all others.
Err isEdgeTooShort(Edge const* edge, TessEpsCntrl const* tols, bool warn, bool* tooShort, double* length = nullptr,
                   double* shortCurveTol = nullptr);
