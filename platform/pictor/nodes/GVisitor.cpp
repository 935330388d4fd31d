/*
 * Dispatches nodes to actions by their type and lets unhandled types walk on into their children.
 * The model setter does without the table and marks each node before its sub-nodes.
 */
#include "pictor/nodes/GVisitor.h"

#include <algorithm>

GVisitor::GVisitor() = default;
// Unsigned wrap-around makes the first nested depth 0.
GVisitor::GVisitor(GVisitor const& parent, GNode const& node) : m_pNode(&node), m_depth(parent.m_depth + 1) {}
GVisitor::~GVisitor() = default;
DBView const* GVisitor::getDBView() const { return nullptr; }
bool GVisitor::isExcluded(GNode const&) const { return false; }

static void walkOn(GVisitor& visitor, GNode& node, GNodeType) { node.traverseSubnodes(visitor); }

GVisitorActionMap::GVisitorActionMap(void (*fill)(GVisitorActionMap& map)) {
  // Defaults go in first, so that fill replaces only the types it cares about.
  std::fill_n(m_actions, int(GNT_COUNT), walkOn);
  fill(*this);
}

void GVisitorActionMap::run(GVisitor const& visitor, GNode const& node) const {
  GNodeType const type = node.getGNodeType();
  m_actions[type](const_cast<GVisitor&>(visitor), const_cast<GNode&>(node), type);
}

ModelGNodeSetter::ModelGNodeSetter(GNode const* model) : m_pModel(model) {}

void ModelGNodeSetter::traverse(GNode const& node) const {
  // Remembered for the whole walk, and for later walks with the same setter.
  if (!m_pModel) m_pModel = &node;
  const_cast<GNode&>(node).m_pModelNode = m_pModel;
  node.traverseSubnodes(*this);
}

void ModelGNodeSetter::directTraverse(GNode const& node) const { traverse(node); }
