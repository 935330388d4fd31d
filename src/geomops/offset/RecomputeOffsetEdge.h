// The edges between faces of which some have moved.
#pragma once

#include <unordered_set>

#include "basalt/Codes.h"

class Edge;
class Face;
struct OffsetEdgeRec;
struct OffsetVertices;

// Gives the edge new points, between its vertices as they are now. isDegenerate: it has shrunk to a point.
//
// The envelopes of planar faces only grow. outdated receives these faces: one update at the end serves all their edges.
Err recomputeOffsetEdge(OffsetVertices const& vertices, OffsetEdgeRec const& edge, bool* isDegenerate,
                        std::unordered_set<Face*>* outdated);

// All points lie within the distance of the first one.
bool edgeIsDegenerate(Edge const* pEdge, double tol);
