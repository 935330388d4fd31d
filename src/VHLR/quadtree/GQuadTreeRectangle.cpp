#include "VHLR/quadtree/GQuadTreeRectangle.h"

bool GQuadTreeRectangle::intersect(int, double const (*box)[3], bool* covers) const {
  for (int i = 0; i < 2; ++i)
    if (m_min[i] > box[1][i] || box[0][i] > m_max[i]) return false;
  if (covers)
    *covers = m_max[0] >= box[1][0] && m_max[1] >= box[1][1] && box[0][0] >= m_min[0] && box[0][1] >= m_min[1];
  return true;
}
