/*
 * Maps edge nodes to the places of their lines in an array owned by others. A replaced line leaves
 * a null gap and its pieces go to the end, so places handed out earlier stay valid. Only the
 * destructor moves the remaining lines together.
 */
#include "VHLR/quadtree/lines/LinesOfEdges.h"

LinesOfEdges::LinesOfEdges(OwnerArr<LineVHLR>& lines) : m_lines(lines) {
  for (int i = 0; i < lines.size(); ++i) note(i);
}

LinesOfEdges::~LinesOfEdges() {
  if (!m_hasGaps) return;
  int numLeft = 0;
  for (int i = 0; i < m_lines.size(); ++i) {
    if (!m_lines[i]) continue;
    if (i != numLeft) m_lines.slot(numLeft) = std::move(m_lines.slot(i));
    ++numLeft;
  }
  m_lines.resize(numLeft);
}

Arr<int> LinesOfEdges::getPlaces(GNode const* edge) const {
  auto const found = m_places.find(edge);
  return found == m_places.end() ? Arr<int>() : found->second;
}

void LinesOfEdges::replace(int place, OwnerArr<LineVHLR>& pieces) {
  // The line must release its node while it still exists.
  m_lines[place]->release();
  m_lines.set(place, nullptr);
  m_hasGaps = true;
  for (int i = 0; i < pieces.size(); ++i) {
    m_lines.append(std::move(pieces.slot(i)));
    note(m_lines.size() - 1);
  }
}

void LinesOfEdges::note(int place) {
  LineVHLR const& line = *m_lines[place];
  if (line.getTypeCode() == LineVHLR::TYPE_EDGE) m_places[line.getGNode()].append(place);
}
