// The order of edges around a vertex.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
struct PntOnEdge;

// order receives the indices of the edge ends, counter-clockwise about the face's normal (mode 0) or clockwise (1).
// *ambiguous, if given: neither direction nor curvature tells some of them apart.
Err sortEdgesAtVertexOnFace(Arr<PntOnEdge*> const& edges, Face const* face, int mode, Arr<int>* order, bool* ambiguous);
