/*
 * Keeps one visible line of the page with its attributes, tells by the line type whether it is
 * drawn alone, and reverses it by swapping points and parameters together, so that each point
 * keeps its own parameter.
 */
#include "VHLR/printing/GStoreLineVhlr.h"

#include <utility>

GStoreLineVhlr::GStoreLineVhlr(GLineAttrVhlr* attr, uint32_t color, double const p0[3], double const p1[3], double t0,
                               double t1, int numTransparent)
    : m_p0(p0), m_p1(p1), m_attr(attr), m_t0(t0), m_t1(t1), m_color(color), m_numTransparent(numTransparent) {}

bool GStoreLineVhlr::isSegmentLine() const {
  GLineTypeVhlr const type = m_attr->getLineType();
  return type == VhlrLineFaceFilling || type == VhlrLinePolymesh || type == VhlrLinePoint;
}

void GStoreLineVhlr::orientByParams() {
  if (m_t0 <= m_t1) return;
  std::swap(m_p0, m_p1);
  std::swap(m_t0, m_t1);
}
