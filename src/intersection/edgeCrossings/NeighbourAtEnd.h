// Where the boundary of a face goes on at an end of an edge.
#pragma once

#include "intersection/PntOnEdge.h"
#include "intersection/WhichEnd.h"

class Face;

// The neighbouring edge in the loop of the face, at its own end that meets this one. Unset at the end of an open loop.
PntOnConstEdge getNeighbourAtEnd(Edge const* edge, WhichEnd end, Face const* face);
