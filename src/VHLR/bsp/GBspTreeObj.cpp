/*
 * Default answers to what a tree asks of its objects, and helpers for the corners of faces. The
 * defaults are the widest ones: an object that overrides neither reaches every cell on both sides
 * of every line.
 */
#include "VHLR/bsp/GBspTreeObj.h"

#include "VHLR/bsp/DrawnAttributes.h"

int GBspTreeObj::overlapCell(GBspTreeCell const&) const { return CELL_REACHED; }
int GBspTreeObj::getSplitSides(GBspTreeCell const&) const { return SPLIT_BOTH; }

int getSplitSidesOfExtent(GBspTreeObj const& obj, GBspTreeCell const& cell) {
  // With the line at 10, an extent from 4 to 10 gives SPLIT_BOTH, as 10 < 10 fails.
  if ((cell.m_axis == 0 ? obj.getMaxX() : obj.getMaxY()) < cell.m_split) return SPLIT_LOW;
  return cell.m_split < (cell.m_axis == 0 ? obj.getMinX() : obj.getMinY()) ? SPLIT_HIGH : SPLIT_BOTH;
}

// Reads the corners through virtual methods, so the class that supplies them must already be
// constructed.
void GBspTreeObjVhlr::updateExtremes() {
  for (int i = 0; i < getNumPoints(); ++i) m_box.addPoint(getPoint(i));
  GViewportAttrVhlr& viewport = getAttr()->getViewportAttr();
  viewport.m_minZ = std::min(viewport.m_minZ, m_box.m_min[2]);
  viewport.m_maxZ = std::max(viewport.m_maxZ, m_box.m_max[2]);
}

void getPoints(GBspTreeObjVhlr const& obj, Arr<double[3]>* points) {
  points->clear();
  points->reserve(obj.getNumPoints());
  for (int i = 0; i < obj.getNumPoints(); ++i) points->append(obj.getPoint(i));
}

void getPointsAndUVs(GBspTreeObjVhlr const& obj, Arr<double[3]>* points, Arr<double[2]>* uvs) {
  getPoints(obj, points);
  uvs->clear();
  uvs->reserve(obj.getNumPoints());
  for (int i = 0; i < obj.getNumPoints(); ++i) uvs->append(obj.getUV(i));
}
