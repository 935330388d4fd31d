#include "pictor/draw/Picks.h"

#include <algorithm>

#include "pictor/nodes/GNode.h"

bool Pick::pushTag(int tag) {
  if (tag == -1) return false;
  m_path.append({tag});
  return true;
}

void Pick::popTag() {
  if (!m_path.empty()) m_path.resize(m_path.size() - 1);
}

void Pick::setInstance() {
  if (!m_path.empty()) m_path.back().isInstance = true;
}

bool Pick::pushGNode(GNode const* node, int, double const*) { return node && pushTag(node->getTag()); }

bool Pick::operator<(Pick const& o) const {
  if (m_elementId != o.m_elementId) return m_elementId < o.m_elementId;
  return std::lexicographical_compare(m_path.begin(), m_path.end(), o.m_path.begin(), o.m_path.end());
}

void GPick::popGNode() {
  if (!m_path.empty()) m_path.resize(m_path.size() - 1);
}
