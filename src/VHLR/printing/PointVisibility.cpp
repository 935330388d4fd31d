// Whether a marked point, as the anchor of a tag, can be seen.
#include "VHLR/bsp/GPointVhlr.h"
#include "VHLR/printing/GContextVhlr.h"
#include "VHLR/printing/GProcessorVhlr.h"
#include "pictor/draw/GView.h"
#include "pictor/draw/SilhouetteViewInfo.h"

// Model units that a point is moved towards the viewer, so that the face it lies on doesn't hide it.
static constexpr double POINT_OFFSET = 1.0 / 12;
// Of the view's scale: the size of a point that is partly hidden.
static constexpr double POINT_SIZE = 1.0 / 288;

GRenderResults GContextVhlr::drawVisiNode(GVisiRenderNode const& node) {
  GView const& view = *getGView();
  XYZ towardsViewer;
  SilhouetteViewInfo(view, /*convexOnly=*/false).getViewDirThroughPoint(node.point, towardsViewer);
  double const offset = POINT_OFFSET / (view.getSecondScale() / view.getLayoutScalar());
  XYZ const point = XYZ(node.point) + towardsViewer * offset;
  return getPointVisible(point, view.getScale() * POINT_SIZE, node.layer) ? GRenderOk : GRenderHidden;
}

bool GContextVhlr::getPointVisible(double const pnt[3], double size, SiftLayer layer) {
  if (!m_processor && !getRestoreData()) return true;  // no faces are known
  RefPtr<GLineAttrVhlr> const attr = getOrCreateLineAttr();
  if (getRestoreData()) return getTagsVisibility(attr->m_entityNumber);

  XYZ onPage;
  localToPage(pnt, onPage);
  bool const isVisible =
      m_processor->getPointVisible(new GPointVhlr(attr.get(), onPage), layer) || isSquareVisible(onPage, size);
  if (isVisible && getStoreData()) setTagsVisibility(attr->m_entityNumber);
  return isVisible;
}

bool GContextVhlr::isSquareVisible(XYZ const& centre, double size) {
  XYZ right, up;
  getGView()->getRightDir(right);
  getGView()->getUpDir(up);
  right = right * (size / 2);
  up = up * (size / 2);
  Arr<double[3]> corners;
  for (XYZ const& corner : {centre - right + up, centre - right - up, centre + right - up, centre + right + up})
    corners.append(corner);
  RefPtr<GPolymeshAttrVhlr> const attr = createPolymeshAttr();
  attr->m_flags |= GPolymeshAttrVhlr::PF_PROBE;
  m_processor->tracePolygon(attr.get(), corners, XYZ(0, 0, 1));
  return (attr->m_flags & GPolymeshAttrVhlr::PF_HAS_OUTPUT) != 0;
}

// For later runs, which have no faces

void GContextVhlr::setTagsVisibility(int entId) {
  m_visibleTags[{int(getViewportInfo()->viewportId), int(getSiftLayerForList(/*lines=*/true))}].insert(entId);
}

bool GContextVhlr::getTagsVisibility(int entId) const {
  auto const found = m_visibleTags.find({int(getViewportInfo()->viewportId), int(getSiftLayerForList(/*lines=*/true))});
  return found != m_visibleTags.end() && found->second.count(entId) != 0;
}
