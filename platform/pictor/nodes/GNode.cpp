/*
 * Gives every node its defaults: no sub-nodes, no direct box, and a walk that hands each child to
 * the visitor. It also packs the visible type into the flag word, orders nodes by tag, and keeps a
 * caller text per thread.
 */
#include "pictor/nodes/GNode.h"

#include <functional>

#include "basalt/Debug.h"
#include "pictor/nodes/GVisitor.h"

A_CLASS(GNode, ADDTable{8, 0, {A_FIELD(GNode, m_info)}})

GNode::GNode() = default;
GNode::GNode(GNode const& o) : AObject(), m_info(o.m_info) {}
GNode::~GNode() = default;

void GNode::dump(ADumpContext& context) const {
  context.printf("%s tag %d flags 0x%x style %d\n", getRuntimeClass()->getName(), m_info.m_tag, m_info.m_flags,
                 int(m_info.m_gStyleId));
}

GNodeType GNode::getGNodeType() const { return GNT_NODE; }
void GNode::internalAllocViewSpecificData() const {}
void GNode::internalFreeViewSpecificData() const {}
bool GNode::getBoundingBoxDirectly(Outline*) const { return false; }

void GNode::traverseSubnodes(GVisitor const& visitor) const {
  for (int i = 0; i < numSubNodes(); ++i)
    if (GNode const* node = getSubNode(i)) visitor.traverse(*node);
}

int GNode::numSubNodes() const { return 0; }
GNode* GNode::getSubNode(int) { return nullptr; }
GNode const* GNode::getSubNode(int) const { return nullptr; }
void* GNode::getViewSpecificData() const { return nullptr; }

void GNode::resetGInfo() {
  GInfo fresh;
  // Saved first because assign overwrites the tag as well; it also drops the cached box.
  fresh.m_tag = m_info.m_tag;
  m_info.assign(fresh);
}

VisibleType GNode::getVisibleType() const {
  return VisibleType((m_info.m_flags & GF_VISIBLE_TYPE) >> GF_VISIBLE_TYPE_SHIFT);
}

void GNode::setVisibleType(VisibleType v) {
  // The second mask keeps a value above 15 from spilling into the neighbouring flags: 3 is stored
  // as 0x60, while 16 would be 0x200 and is cut to 0.
  m_info.m_flags = (m_info.m_flags & ~GF_VISIBLE_TYPE) | ((uint32_t(v) << GF_VISIBLE_TYPE_SHIFT) & GF_VISIBLE_TYPE);
}

bool CompareGNodesByTags::operator()(GNode const* a, GNode const* b) const {
  int const tagA = a ? a->getTag() : -1, tagB = b ? b->getTag() : -1;
  // Only when both tags are -1 does the address decide. Two nodes tagged 7 are equal, so a set
  // keeps just one of them.
  if (tagA != tagB || tagA != -1) return tagA < tagB;
  return std::less<GNode const*>()(a, b);
}

static thread_local char const* s_callerInfo = nullptr;

GNodeElementContextImplBase::CallerInfo::CallerInfo(char const* old) : m_old(old) {}
GNodeElementContextImplBase::CallerInfo::~CallerInfo() { s_callerInfo = m_old; }

GNodeElementContextImplBase::CallerInfo GNodeElementContextImplBase::setCallerInfo(char const* text) {
  char const* old = s_callerInfo;
  s_callerInfo = text;
  // Built directly in the caller's variable, so its destructor runs once, at the end of that
  // scope. Nested scopes must end in reverse order to restore the right text.
  return CallerInfo(old);
}

char const* GNodeElementContextImplBase::getCallerInfo() { return s_callerInfo; }
