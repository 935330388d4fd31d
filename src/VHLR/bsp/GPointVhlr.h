// A point that is tested for visibility.
#pragma once

#include "VHLR/bsp/DrawnAttributes.h"
#include "VHLR/bsp/GBspTreeObj.h"

// A query whose extent is a single point: the lower and upper bounds on each axis are the same
// coordinate, so a tree can be walked with it as with an object that has a size. Its members are
// const and set by the constructor.
class GPointVhlr : public GBspTreeObj {
 public:
  RefPtr<GLineAttrVhlr> const m_attr;  // never null
  XYZ const m_pnt;
  // Read once from the element; a later change there isn't seen here.
  bool const m_isPerspective;

  GPointVhlr(GLineAttrVhlr* attr, double const pnt[3]);  // perspective as the attribute's element

  int overlapCell(GBspTreeCell const& cell) const override;
  int getSplitSides(GBspTreeCell const& cell) const override;
  double getMinX() const override { return m_pnt.x; }
  double getMaxX() const override { return m_pnt.x; }
  double getMinY() const override { return m_pnt.y; }
  double getMaxY() const override { return m_pnt.y; }
  double getMinZ() const override { return m_pnt.z; }
  double getMaxZ() const override { return m_pnt.z; }
};
