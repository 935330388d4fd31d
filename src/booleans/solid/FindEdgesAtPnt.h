// All edges that meet at a vertex.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

struct PntOnEdge;

// Walks around the vertex at which the point lies, from face to face; the point itself is enough when it lies inside its
// edge. twoSided fails at edges with a single face.
Err findEdgesAtPnt(PntOnEdge const& pnt, double tol, bool twoSided, Arr<PntOnEdge>* pnts);
