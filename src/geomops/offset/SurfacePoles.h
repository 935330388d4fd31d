// Edges that end at a pole of their surface, before that is exchanged.
#pragma once

#include "basalt/Codes.h"

class Edge;
class Face;
class Surface;

// Moves edge ends from the poles of the face's surface to those of the new one, which the face doesn't have yet.
Err refinePoles(Face* pFace, Surface const* pNewSurf);

// Gives the end (0 start, 1 end) this v on that side and spreads the change evenly over the points of the edge.
void shiftEdgePntsToPole(Edge* edge, int side, int end, double v);
