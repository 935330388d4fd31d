/*
 * Creates points and reports for each a box whose two corners coincide at its position.
 */
#include "pictor/nodes/GPoint.h"

A_CLASS(GPoint, ADDTable{8, 0, {A_FIELD(GPoint, m_pnt), A_FIELD(GPoint, m_size), A_FIELD(GPoint, m_isDebugPoint)}})

GPoint::GPoint() = default;
GPoint::GPoint(double const p[3]) : m_pnt(p) {}
GPoint::GPoint(double x, double y, double z) : m_pnt(x, y, z) {}

// The copy constructor of GNode runs here: the tag is kept, watcher and model node are not.
Owner<GPoint> GPoint::copy() const { return Owner<GPoint>(new GPoint(*this)); }
GNodeType GPoint::getGNodeType() const { return GNT_POINT; }

bool GPoint::getBoundingBoxDirectly(Outline* out) const {
  if (out) *out = Outline(m_pnt, m_pnt);
  return true;
}
