// Jumps by a period between the edges of a loop.
#pragma once

#include "basalt/Codes.h"

class Edge;
class Face;

// Whether the first edge ends a whole number of periods away from where the second, its successor on the face, starts in
// that coordinate. gap receives end minus start. Never at a pole. ERR_FAILURE: the jump is no multiple of the period.
Err existsPeriodicityGap(Edge const* first, Edge const* second, Face const* face, int coordinate, double period,
                         bool* exists, double* gap = nullptr);

// Moves edges by whole periods, so that each starts in (u, v) where the one before it ends.
Err correctEdgesForPeriodicity(Face* face, bool updateFaceEnvelope);

// Moves all points of the edge on that side. An arc stays one.
void shiftEdgeOnFace(Edge* edge, int side, int coordinate, double shift);
