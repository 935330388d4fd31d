#include "pictor/draw/RetouchTable.h"

#include <algorithm>

void RetouchTableRec::addBreak(double t, ElementId styleAfter) {
  m_breaks.append(t);
  m_styles.append(styleAfter);
}

void RetouchTableRec::getSegment(int i, ElementId* style, double* start, double* end) const {
  if (style) *style = getGStyleId(i);
  if (start) *start = i < 0 ? 0 : m_breaks[i];
  if (end) *end = i + 1 < m_breaks.size() ? m_breaks[i + 1] : 1;
}

void RetouchTableRec::whichSegment(double t, int* i) const {
  *i = int(std::upper_bound(m_breaks.begin(), m_breaks.end(), t) - m_breaks.begin()) - 1;
}

bool RetouchTableKey::operator<(RetouchTableKey const& o) const {
  if (m_pick < o.m_pick) return true;
  return !(o.m_pick < m_pick) && m_part < o.m_part;
}

void RetouchTable::setRec(RetouchTableKey const& key, RetouchTableRec const& rec) { m_recs.insert_or_assign(key, rec); }

RetouchTableRec const* RetouchTable::getRec(RetouchTableKey const& key) const {
  auto const found = m_recs.find(key);
  return found == m_recs.end() ? nullptr : &found->second;
}

ElementId RetouchTable::getGStyleId(RetouchTableKey const& key) const {
  RetouchTableRec const* rec = getRec(key);
  return rec ? rec->getGStyleId(-1) : ElementId();
}

bool RetouchTable::isElementRetouched(ElementId id) const {
  // The empty path comes first of all that begin with the element.
  auto const found = m_recs.lower_bound(RetouchTableKey(id));
  return found != m_recs.end() && found->first.getElementId() == id;
}
