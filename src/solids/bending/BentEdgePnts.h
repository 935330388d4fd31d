// Where the edges of bent bodies run.
#pragma once

#include "basalt/Codes.h"

class Edge;
class GeometryBender;

// Gives a new edge, which has its bent faces already, the bent course of its source and the arc bit that suits it. Where
// two faces cross it is traced as their intersection. ERR_SINGULAR: an end comes to a singular point of a bent surface.
Err setBentEdgePnts(GeometryBender const* bender, Edge const* srcEdge, Edge* bentEdge);

// Whether the first (end 0) or last point of the edge is a singular point of the surface on that side.
Err isEdgePntSingular(Edge const* edge, int side, int end, bool* isSingular);
