// The order of edges around a vertex.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
struct PntOnEdge;

// order receives the indices of the edge ends, counter-clockwise about the face's normal (mode 0) or clockwise (1).
// *ambiguous, if given: neither direction nor curvature tells some of them apart.
Err sortEdgesAtVertexOnFace(Arr<PntOnEdge*> const& edges, Face const* face, int mode, Arr<int>* order, bool* ambiguous);

// *gap receives the angle from a1 to a2, for periodic angles the nearest way round; *exceeds, whether it reaches tol.
Err angleGapExceedsTol(double a1, double a2, double tol, bool periodic, double period, bool* exceeds, double* gap);
