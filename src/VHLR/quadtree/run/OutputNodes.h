// New nodes that the engine adds to a representation.
#pragma once

#include "VHLR/quadtree/lines/LineVHLR.h"
#include "VHLR/quadtree/objects/GInstanceVHLR.h"

// Takes a curve, a polyline or an extensible representation.
void addOutputNode(GInstanceVHLR& instance, GNode* node);
void attachNodeToGroup(GGroup* group, GNode* node);

// Adds a piece of the line in the style of hidden lines.
void emitLinePartNode(AuxDataVHLR const& view, LineVHLR& line, GInstanceVHLR& instance, double t0, double t1);
