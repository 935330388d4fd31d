/*
 * Keeps either a list of boxes or a flag for all of space, and never both at once.
 */
#include "basalt/geometry/RegionOfChange.h"

void RegionOfChange::makeInfinite() {
  m_isInfinite = true;
  m_outlines.clear();
}

void RegionOfChange::clear() {
  m_isInfinite = false;
  m_outlines.clear();
}

Err RegionOfChange::addOutline(Outline const& box) {
  if (box.isEmpty()) return ERR_BAD_ARGUMENTS;
  if (!m_isInfinite) m_outlines.append(box);
  return ERR_SUCCESS;
}
