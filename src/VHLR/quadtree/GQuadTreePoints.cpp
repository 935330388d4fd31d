#include "VHLR/quadtree/GQuadTreePoints.h"

bool GQuadTreePoint3D::intersect(int dim, double const (*box)[3], bool*) const {
  for (int c = 0; c < (dim == 3 ? 3 : 2); ++c)
    if (!(box[0][c] <= m_pnt[c] && m_pnt[c] <= box[1][c])) return false;
  return true;
}

bool GQuadTreePoint::intersect(int, double const (*box)[3], bool* covers) const {
  if (covers) *covers = false;
  return box[0][0] <= m_x && m_x <= box[1][0] && box[0][1] <= m_y && m_y <= box[1][1];
}

bool GQuadTreeBox3D::intersect(int dim, double const (*box)[3], bool* covers) const {
  bool holdsAll = true;
  for (int c = 0; c < (dim == 3 ? 3 : 2); ++c) {
    if (m_min[c] > box[1][c] || m_max[c] < box[0][c]) return false;
    holdsAll = holdsAll && m_max[c] >= box[1][c] && m_min[c] <= box[0][c];
  }
  if (holdsAll && covers) *covers = true;
  return true;
}
