#include "VHLR/bsp/GPolygonVhlr.h"

#include <utility>

#include "VHLR/bsp/FacesVhlr.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/Polygons.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlrUtil";

GPolygonVhlr::GPolygonVhlr(uint32_t color, Arr<double[3]> points, Arr<double[2]> uvs, GBspTreeObjVhlr const& source,
                           bool isPerspective)
    : m_color(color),
      m_corners{std::move(points), std::move(uvs)},
      m_face(source.getFace()),
      m_isPerspective(isPerspective) {
  updateExtremes();
}

Owner<GPolygonVhlr> GPolygonVhlr::make(GBspTreeObjVhlr const& source, FragmentCorners&& corners) {
  GPolymeshAttrVhlr const& attr = *source.getAttr();
  return Owner<GPolygonVhlr>(new GPolygonVhlr(attr.m_color, std::move(corners.m_points), std::move(corners.m_uvs),
                                              source, attr.m_elementAttr->isPerspective()));
}

Owner<GPolygonVhlr> GPolygonVhlr::makePiece(FragmentCorners&& corners) const {
  return Owner<GPolygonVhlr>(
      new GPolygonVhlr(m_color, std::move(corners.m_points), std::move(corners.m_uvs), *this, m_isPerspective));
}

int GPolygonVhlr::overlapCell(GBspTreeCell const&) const {
  return A_FAIL(CELL_MISSED, 8, "The method is not implemented.");
}

bool GPolygonVhlr::hideLine(GLineVhlr*, double, double[2], bool*, int*) const {
  return A_FAIL(false, 8, "The method is not implemented.");
}

GPolymeshAttrVhlr* GPolygonVhlr::getAttr() const { return m_face->getAttr(); }

bool GPolygonVhlr::isPointInside(double const p[3]) const {
  return pntInsidePolygon3d(m_corners.m_points.size(), m_corners.m_points.data(), p);
}

double GPolygonVhlr::getDepthAt(double const p[3]) const { return m_face->getDepthAt(p); }
