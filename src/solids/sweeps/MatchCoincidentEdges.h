// Two faces that lie back to back get the same vertices and edges, so that they can be merged.
#pragma once

#include "basalt/Codes.h"
#include "pictor/curves/Tolerances.h"

class Edge;
class EdgeLoop;
struct EdgePnt;
class Face;
class Geometry;

// Splits the edges of both faces at each other's vertices and lets the loops of face2 start where those of face1 do.
// ERR_NOT_APPLICABLE: the loops don't coincide.
Err matchCoincidentEdges(Face* face1, Face* face2, Geometry* geom);

// Splits the edges of loop2 at the vertices of loop1 that lie on them.
Err splitLoop2ByLoop1Vertices(EdgeLoop* loop1, EdgeLoop* loop2, Geometry* geom);

// Lets loop2 start at the vertex where loop1 does, if its edges are those of loop1 in opposite order. Else:
// ERR_NOT_APPLICABLE.
Err matchLoop1ToLoop2(EdgeLoop* loop1, EdgeLoop* loop2, TessEpsCntrl const* tol);

// The place on the loop where the point lies. Each output may be null.
Err findPntOnEdgeLoop(double const* pnt, EdgeLoop const* loop, TessEpsCntrl const* tol, Edge** pEdge, double* pParam,
                      EdgePnt* pEdgePnt, bool* pIsVertex);
