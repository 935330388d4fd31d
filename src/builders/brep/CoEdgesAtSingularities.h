// Co-edges that meet where a parameter of their surface means nothing: the apex of a cone, a pole.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"

class Edge;
class Face;
class TessEpsCntrl;

// Moves the points of an edge on the face by whole periods, if it leaves the singular point where the previous edge ends
// in another period than the face's interior needs.
//
// ERR_UNSUPPORTED: a configuration that needs no such adjustment, or that isn't handled. ERR_SINGULAR: there is no telling,
// and the loop may be invalid. The flag, which may be null, is always cleared.
Err adjustEdgeForPeriodicityAtASingularity(Edge const* prevEdge, Edge* edge, Face const* face, TessEpsCntrl const* tols,
                                           bool* flag = nullptr);

// The same without the move: the shift that is to be added to the edge's points on the face, if `adjust` is set.
Err computeEdgeAdjustmentForPeriodicityAtASingularity(Edge const* prevEdge, Edge const* edge, Face const* face,
                                                      TessEpsCntrl const* tols, bool* adjust, UV* shift);
