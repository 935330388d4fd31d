/*
 * Checks whether a group is a GRep, and deletes nodes together with their place in a group.
 */
#include "VHLR/quadtree/lines/ReleaseNode.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "VHLR\\VHLRwrap";

GRep* asRepresentation(GGroup* group) {
  return group && group->isKindOf(GRep::s_GetARunTimeClass()) ? static_cast<GRep*>(group) : nullptr;
}

void deleteFromGroup(GNode* node, GGroup* group) {
  if (node && group) {
    // Detached first, or the group would keep a pointer to a deleted node.
    A_REQUIRE(group->detachSubNode(node));
  }
  delete node;
}
