/*
 * Builds the attributes and faces that the tests draw with, in a chain from viewport to element to
 * line or polymesh attribute to face. Each link takes a raw pointer to the one before it and is
 * returned as a counted handle or, for faces, as an owner. The handles are often temporaries that
 * end with the statement, so a link has to be held by the one built on it.
 */
#include "VHLR/bsp/SampleDrawing.h"

#include "pictor/draw/GContextInfos.h"

namespace {

// Not of unit length, but twice the triangle's area long. Its z is positive where the corners run
// counter-clockwise in x and y. Needs three corners.
XYZ getNormal(std::vector<XYZ> const& corners) {
  XYZ normal;
  vecCross(corners[1] - corners[0], corners[2] - corners[0], normal);
  return normal;
}

}

RefPtr<GViewportAttrVhlr> makeViewportAttr(GDrawProvider* provider) {
  RefPtr<GViewportAttrVhlr> const attr(new GViewportAttrVhlr);
  attr->m_drawProvider = provider;
  return attr;
}

RefPtr<GElementAttrVhlr> makeElementAttr(GViewportAttrVhlr* viewport, int elementId, uint32_t layer, uint32_t flags) {
  RefPtr<GContextElementInfo> info;
  if (elementId != -1) {
    info = new GContextElementInfo;
    info->elementId = ElementId(elementId);
  }
  RefPtr<GElementAttrVhlr> const attr(new GElementAttrVhlr(viewport, info.get(), layer));
  // Added to what the constructor set, whereas a line's type, below, replaces all its flags.
  attr->m_flags |= flags;
  return attr;
}

RefPtr<GElementAttrVhlr> makeElementAttr() { return makeElementAttr(makeViewportAttr().get()); }

RefPtr<GLineAttrVhlr> makeLineAttr(GElementAttrVhlr* element, GLineTypeVhlr type) {
  RefPtr<GLineAttrVhlr> const attr(new GLineAttrVhlr(element));
  attr->m_flags = type;
  attr->m_width = 1;
  return attr;
}

RefPtr<GPolymeshAttrVhlr> makePolymeshAttr(GElementAttrVhlr* element, uint32_t color) {
  RefPtr<GPolymeshAttrVhlr> const attr(new GPolymeshAttrVhlr(element));
  attr->m_color = color;
  return attr;
}

Owner<GQuadVhlr> makeRectangle(GPolymeshAttrVhlr* attr, UV const& low, UV const& high, double z) {
  XYZ const corners[4] = {{low.u, low.v, z}, {high.u, low.v, z}, {high.u, high.v, z}, {low.u, high.v, z}};
  return Owner<GQuadVhlr>(new GQuadVhlr(corners, nullptr, XYZ(0, 0, 1), attr));
}

Owner<GConvexVhlr> makeConvex(GPolymeshAttrVhlr* attr, std::vector<XYZ> const& corners) {
  Arr<double[3]> points;
  for (XYZ const& corner : corners) points.append(corner);
  return Owner<GConvexVhlr>(new GConvexVhlr(points, nullptr, getNormal(corners), attr));
}

Owner<GTriangleVhlr> makeTriangle(GPolymeshAttrVhlr* attr, std::vector<XYZ> const& corners,
                                  EdgeVisibility visibleEdges) {
  return Owner<GTriangleVhlr>(new GTriangleVhlr(corners.data(), nullptr, visibleEdges, getNormal(corners), attr));
}
