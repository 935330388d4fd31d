/*
 * Looks up a node by its own tag and tells how the table's answer compares with it.
 */
#include "topology/snapshots/TagState.h"

#include "history/GeomTable.h"
#include "pictor/nodes/GNode.h"

TagState checkTag(GeomTable const& table, GNode const& node) {
  int const tag = node.getTag();
  // getMaxId() itself still counts as inside.
  if (tag < 0 || tag > table.getMaxId()) return TagState::OutsideTable;
  GNode const* const recorded = table.getGNode(tag);
  if (!recorded || recorded->getTag() != tag) return TagState::NoNode;
  return recorded == &node ? TagState::Sound : TagState::OtherNode;
}
