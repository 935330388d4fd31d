/*
 * Keeps an ordered list of owned child nodes. Attaching hands a node over to the list; detaching
 * and replacing look a direct child up by address and hand it back to the caller, who then has to
 * delete it.
 */
#include "pictor/nodes/GGroup.h"

A_CLASS(GGroup, ADDTable{8, 0, {A_FIELD(GGroup, m_nodes)}})

GGroup::GGroup() = default;
GGroup::GGroup(GGroup const& o) : GNode(o) {}
GGroup::~GGroup() = default;

GNodeType GGroup::getGNodeType() const { return GNT_GROUP; }
int GGroup::numSubNodes() const { return m_nodes.size(); }
GNode* GGroup::getSubNode(int i) { return m_nodes[i]; }
GNode const* GGroup::getSubNode(int i) const { return m_nodes[i]; }

int GGroup::findSubNode(GNode const* node) const {
  for (int i = 0; node && i < m_nodes.size(); ++i)
    if (m_nodes[i] == node) return i;
  return -1;
}

void GGroup::attachSubNode(GNode* node, int index) {
  // An index out of range appends: with three entries, -1 and 4 both become 3.
  if (index < 0 || index > m_nodes.size()) index = m_nodes.size();
  if (node) m_nodes.insert(index, Owner<GNode>(node));
}

void GGroup::attachSubNodes(Arr<GNode*> const& nodes) {
  for (GNode* node : nodes) attachSubNode(node);
}

void GGroup::attachSubNodes(OwnerArr<GNode>& nodes) {
  for (int i = 0; i < nodes.size(); ++i) attachSubNode(nodes.release(i));
  nodes.clear();
}

GNode* GGroup::detachSubNode(GNode* node) {
  int const i = findSubNode(node);
  return i < 0 ? nullptr : m_nodes.take(i);
}

bool GGroup::replaceSubNode(GNode* old, GNode* node) {
  int const i = findSubNode(old);
  if (i < 0) return false;
  // Released before the slot is filled, so that the old node passes to the caller instead of being
  // deleted by its owner.
  m_nodes.release(i);
  m_nodes.set(i, node);
  return true;
}

void GGroup::deleteSubNodes() { m_nodes.clear(); }
