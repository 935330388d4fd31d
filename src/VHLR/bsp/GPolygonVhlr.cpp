#include "VHLR/bsp/GPolygonVhlr.h"

#include <utility>

#include "VHLR/bsp/FacesVhlr.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/Polygons.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlrUtil";

GPolygonVhlr::GPolygonVhlr(uint32_t color, Arr<double[3]> points, Arr<double[2]> uvs, GBspTreeObjVhlr const& source,
                           bool isPerspective)
    : m_color(color),
      m_points(std::move(points)),
      m_uvs(std::move(uvs)),
      m_face(source.getFace()),
      m_isPerspective(isPerspective) {
  updateExtremes();
}

int GPolygonVhlr::overlapCell(GBspTreeCell const&) const {
  return A_FAIL(CELL_MISSED, 8, "The method is not implemented.");
}

bool GPolygonVhlr::hideLine(GLineVhlr*, double, double[2], bool*, int*) const {
  return A_FAIL(false, 8, "The method is not implemented.");
}

GPolymeshAttrVhlr* GPolygonVhlr::getAttr() const { return m_face->getAttr(); }

bool GPolygonVhlr::isPointInside(double const p[3]) const {
  return pntInsidePolygon3d(m_points.size(), m_points.data(), p);
}

double GPolygonVhlr::getDepthAt(double const p[3]) const { return m_face->getDepthAt(p); }
