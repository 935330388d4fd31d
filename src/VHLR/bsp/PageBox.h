// The extent on the page of what is tried against faces.
#pragma once

#include "VHLR/bsp/GBspTreeObj.h"

class PageBox {
 public:
  PageBox(GBspTreeObj const& obj, double margin)
      : m_minX(obj.getMinX() - margin),
        m_minY(obj.getMinY() - margin),
        m_maxX(obj.getMaxX() + margin),
        m_maxY(obj.getMaxY() + margin) {}
  PageBox(XYZ const& p, double margin)
      : m_minX(p.x - margin), m_minY(p.y - margin), m_maxX(p.x + margin), m_maxY(p.y + margin) {}

  bool meets(GBspTreeObjVhlr const& face) const {
    return face.getMaxX() >= m_minX && face.getMaxY() >= m_minY && face.getMinX() <= m_maxX && face.getMinY() <= m_maxY;
  }

 private:
  double const m_minX, m_minY, m_maxX, m_maxY;
};
