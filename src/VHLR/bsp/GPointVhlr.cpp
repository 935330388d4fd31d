/*
 * Makes a point a query for the tree. It reaches a cell on whose border it lies, so on a split
 * line it is looked up on both sides.
 */
#include "VHLR/bsp/GPointVhlr.h"

GPointVhlr::GPointVhlr(GLineAttrVhlr* attr, double const pnt[3])
    : m_attr(attr), m_pnt(pnt), m_isPerspective(attr->m_elementAttr->isPerspective()) {}

int GPointVhlr::overlapCell(GBspTreeCell const& cell) const {
  bool const isInside =
      m_pnt.x >= cell.m_min[0] && m_pnt.x <= cell.m_max[0] && m_pnt.y >= cell.m_min[1] && m_pnt.y <= cell.m_max[1];
  return isInside ? CELL_REACHED : CELL_MISSED;
}

int GPointVhlr::getSplitSides(GBspTreeCell const& cell) const { return getSplitSidesOfExtent(*this, cell); }
