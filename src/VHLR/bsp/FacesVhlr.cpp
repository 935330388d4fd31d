#include "VHLR/bsp/FacesVhlr.h"

#include <cmath>

#include "VHLR/bsp/CellClipper.h"
#include "VHLR/bsp/PlanarClipping.h"
#include "basalt/planar/Polygons.h"

namespace {

// The eighth of the plane around the cell in which the point lies, counted from the right and counter-clockwise.
int getOctant(GBspTreeCell const& cell, XYZ const& p) {
  int const row = p.y > cell.m_max[1] ? 1 : p.y < cell.m_min[1] ? -1 : 0;
  if (p.x < cell.m_min[0]) return 4 - row;
  if (p.x > cell.m_max[0]) return row < 0 ? 7 : row;
  return row > 0 ? 2 : row < 0 ? 6 : 0;
}

int countOctants(int from, int to) {
  int const steps = from - to;
  return steps <= -4 ? steps + 8 : steps >= 4 ? steps - 8 : steps;
}

template <size_t N>
Owner<std::array<UV, N>> copyUVs(UV const* uvs) {
  if (!uvs) return nullptr;
  Owner<std::array<UV, N>> copy(new std::array<UV, N>);
  std::copy_n(uvs, N, copy->begin());
  return copy;
}

}

GBspTreeObjVhlrBase::GBspTreeObjVhlrBase(double const normal[3], double const point[3], GPolymeshAttrVhlr* attr)
    : m_plane{-normal[0] / normal[2], -normal[1] / normal[2], vecDot(normal, point) / normal[2]},
      m_attr(attr),
      m_isPerspective(attr->m_elementAttr->isPerspective()) {}

bool GBspTreeObjVhlrBase::hasDepths() const {
  return std::isfinite(m_plane[0]) && std::isfinite(m_plane[1]) && std::isfinite(m_plane[2]);
}

int GBspTreeObjVhlrBase::overlapCell(GBspTreeCell const& cell) const {
  int numOctants = 0;  // that the outline passes on its way round the cell
  for (int i = 0, n = getNumPoints(); i < n; ++i) {
    XYZ const first = getPoint(i), second = getPoint(i + 1 == n ? 0 : i + 1);
    CellClipper edge(cell, first, second);
    if (edge.clip()) return CELL_REACHED;
    int const between = getOctant(cell, edge.m_first);
    numOctants += countOctants(getOctant(cell, first), between) + countOctants(between, getOctant(cell, second));
  }
  return std::abs(numOctants) == 8 ? CELL_INSIDE : CELL_MISSED;
}

GConvexVhlr::GConvexVhlr(Arr<double[3]> const& points, Arr<double[2]> const* uvs, double const normal[3],
                         GPolymeshAttrVhlr* attr)
    : GBspTreeObjVhlrBase(normal, points[0], attr), m_points(points) {
  if (uvs) m_uvs = *uvs;
  updateExtremes();
}

bool GConvexVhlr::isPointInside(double const p[3]) const {
  return pntInsidePolygon3d(m_points.size(), m_points.data(), p);
}

GTriangleVhlr::GTriangleVhlr(XYZ const points[3], UV const uvs[3], EdgeVisibility visibleEdges, double const normal[3],
                             GPolymeshAttrVhlr* attr)
    : GBspTreeObjVhlrBase(normal, points[0], attr),
      m_points{points[0], points[1], points[2]},
      m_uvs(copyUVs<3>(uvs)),
      m_visibleEdges(visibleEdges) {
  updateExtremes();
}

bool GTriangleVhlr::isPointInside(double const p[3]) const {
  return isPointInTriangle2d(p, m_points[0], m_points[1], m_points[2]);
}

GQuadVhlr::GQuadVhlr(XYZ const points[4], UV const uvs[4], double const normal[3], GPolymeshAttrVhlr* attr)
    : GBspTreeObjVhlrBase(normal, points[0], attr),
      m_points{points[0], points[1], points[2], points[3]},
      m_uvs(copyUVs<4>(uvs)) {
  updateExtremes();
}

bool GQuadVhlr::isPointInside(double const p[3]) const {
  return isPointInTriangle2d(p, m_points[0], m_points[1], m_points[2]) ||
         isPointInTriangle2d(p, m_points[0], m_points[2], m_points[3]);
}

GIndexTriangleVhlr::GIndexTriangleVhlr(int const indices[3], EdgeVisibility visibleEdges, double const normal[3],
                                       GPolymeshAttrVhlr* attr)
    : GBspTreeObjVhlrBase(normal, attr->m_points[indices[0]], attr),
      m_indices{indices[0], indices[1], indices[2]},
      m_visibleEdges(visibleEdges) {
  updateExtremes();
}

bool GIndexTriangleVhlr::isPointInside(double const p[3]) const {
  return isPointInTriangle2d(p, getPoint(0), getPoint(1), getPoint(2));
}

// Any other index means the last edge.
static bool isTriangleEdgeVisible(EdgeVisibility visibleEdges, int i) {
  return (visibleEdges >> (i == 0 || i == 1 ? i : 2) & 1) != 0;
}
bool GTriangleVhlr::isEdgeVisible(int i) const { return isTriangleEdgeVisible(m_visibleEdges, i); }
bool GIndexTriangleVhlr::isEdgeVisible(int i) const { return isTriangleEdgeVisible(m_visibleEdges, i); }
