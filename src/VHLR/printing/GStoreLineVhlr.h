// A visible line that waits for the end of its viewport.
#pragma once

#include <cstdint>

#include "VHLR/bsp/DrawnAttributes.h"

class GStoreLineVhlr {
 public:
  XYZ m_p0, m_p1;  // on the page
  RefPtr<GLineAttrVhlr> m_attr;
  double m_t0, m_t1;
  uint32_t m_color;      // without a transparency
  int m_numTransparent;  // faces in front of it

  GStoreLineVhlr(GLineAttrVhlr* attr, uint32_t color, double const p0[3], double const p1[3], double t0, double t1,
                 int numTransparent);

  // Drawn alone, not joined with others: lines of fillings and meshes, and points.
  bool isSegmentLine() const;
  // Exchanges the ends where the parameters run backwards.
  void orientByParams();
};
