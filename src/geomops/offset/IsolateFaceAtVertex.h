// Vertices whose faces don't meet in one point any more.
#pragma once

#include "basalt/Codes.h"

class Geometry;
struct OffsetVertexRec;
struct OffsetVertices;

// The face that is best cut off from a vertex of four or more; -1: none.
//
// A face takes up a wedge of its surface at the vertex. It may go when the edges between the other faces cross that surface
// outside the wedge; the farther, the better.
int whichFaceToIsolate(OffsetVertexRec const& vertex);

// Gives a face of the vertex, with its two neighbours, a vertex of its own, which becomes the last one. A new edge between
// the neighbours leads there. Nothing has changed after a failure, unless there is a new vertex.
Err isolateFaceAtVertex(OffsetVertices* vertices, int vertex, int face, Geometry* geom);
