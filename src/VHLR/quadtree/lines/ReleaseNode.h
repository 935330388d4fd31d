// How curves and polylines stand in their groups.
#pragma once

#include "pictor/nodes/GGroup.h"

GRep* asRepresentation(GGroup* group);  // null: it is none
// Deletes a node, which may be null and stand in no group.
void deleteFromGroup(GNode* node, GGroup* group);
