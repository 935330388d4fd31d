// Styles that a user has put on single lines.
#pragma once

#include "pictor/draw/RetouchTable.h"

class AuxDataVHLR;

// Null: the node has no tag, or no record. The pick is the way to the node, and comes back unchanged.
RetouchTableRec const* findRetouchRecordForPick(GNode const* node, RetouchTable const& table, Pick& pick,
                                                RetouchTableKey::PickPart part);
// Whether the edge is drawn in another style at the parameter. Never, unless enabled.
bool isEdgeRetouched(GEdge const* edge, double t, AuxDataVHLR const& view, bool enabled, Pick const& pick);
