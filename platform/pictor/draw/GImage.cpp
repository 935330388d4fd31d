/*
 * Registers the fields of images, bitmaps and point clouds and computes their bounding boxes from
 * geometry alone, without the picture itself. In the box methods a null outline is allowed and
 * just skips the computation.
 */
#include "pictor/draw/GImage.h"

A_CLASS(GImage, ADDTable{8,
                         0,
                         {A_FIELD(GImage, m_trf), A_FIELD(GImage, m_u), A_FIELD(GImage, m_v), A_FIELD(GImage, m_width),
                          A_FIELD(GImage, m_height), A_FIELD(GImage, m_hasData)}})
A_CLASS(GBitmap, ADDTable{8, 0, {A_FIELD(GBitmap, m_coord)}})
A_CLASS(GPointCloud, ADDTable{8, 0, {A_FIELD(GPointCloud, m_pnts)}})

GImage::GImage() = default;
GImage::GImage(Trf const& trf, double const u[3], double const v[3], double width, double height, bool hasData)
    : m_trf(trf), m_u(u), m_v(v), m_width(width), m_height(height), m_hasData(hasData) {}
GNodeType GImage::getGNodeType() const { return GNT_IMAGE; }

bool GImage::getBoundingBoxDirectly(Outline* out) const {
  if (!out) return true;
  out->makeEmpty();
  // The corners lie half a size to each side of the origin, before the transform. With width 4,
  // height 2 and the default axes they are (±2, ±1, 0).
  for (double const x : {-0.5, 0.5})
    for (double const y : {-0.5, 0.5}) {
      XYZ corner = m_u * (x * m_width) + m_v * (y * m_height);
      m_trf.transformPoint(corner);
      out->addPoint(corner);
    }
  return true;
}

GBitmap::GBitmap() = default;
GBitmap::GBitmap(double const anchor[3]) : m_coord(anchor) {}
GNodeType GBitmap::getGNodeType() const { return GNT_BITMAP; }
bool GBitmap::getBoundingBoxDirectly(Outline* out) const {
  // The size is fixed on the screen, not in the model, so the box is just the anchor point.
  if (out) *out = Outline(m_coord, m_coord);
  return true;
}

GPointCloud::GPointCloud() = default;
GNodeType GPointCloud::getGNodeType() const { return GNT_POINTCLOUD; }
bool GPointCloud::getBoundingBoxDirectly(Outline* out) const { return getOutline(out); }
bool GPointCloud::getOutline(Outline* out) const {
  if (out) {
    out->makeEmpty();
    for (auto const& pnt : m_pnts) out->addPoint(pnt);
  }
  // The result does not depend on the outline: an empty cloud gives false, and an outline that was
  // passed is left empty.
  return !m_pnts.empty();
}
