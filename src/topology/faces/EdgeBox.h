// The boxes of edges, of which those of faces are made.
#pragma once

#include "basalt/geometry/Outline.h"

class Edge;
class TessEpsCntrl;

// Around the stored points, and around the curve between them.
Outline computeEdgeBox(Edge const* edge, TessEpsCntrl const& tols);
