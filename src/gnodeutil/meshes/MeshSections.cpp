#include <optional>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "gnodeutil/meshes/GPolyMeshUtil.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "pictor/curves/analytic/GLine.h"
#include "regions/polygons/GraphUtil.h"
#include "surfaces/analytic/Plane.h"

namespace {

// Names a point of the section: inside an edge by its vertices, the lower first; on a vertex by that vertex twice, negated.
using CrossingKey = std::pair<int, int>;

struct Crossing {
  CrossingKey key;
  XYZ pnt;
};

class PlaneSection {
 public:
  PlaneSection(double const (*vertices)[3], Plane const& plane)
      : m_vertices(vertices), m_plane(plane), m_origin(plane.getOrigin()), m_normal(plane.getNorm()) {
    (void)m_normal.unit();
  }

  void addTriangle(int const (&corners)[3]) {
    if (liesInPlane(corners)) return;
    Crossing found[2];
    int count = 0;
    for (int k = 0; k < 3 && count < 2; ++k) {
      std::optional<Crossing> const crossing = findCrossing(corners[k], corners[(k + 1) % 3]);
      if (!crossing || (count > 0 && almostEqual(crossing->pnt, found[0].pnt))) continue;
      found[count++] = *crossing;
      m_pnts[crossing->key] = crossing->pnt;
    }
    if (count == 2 && found[0].key != found[1].key) GraphUtil::addEdge(m_graph, found[0].key, found[1].key);
  }

  void takePolylines(Arr<Arr<double[3]>>& polylines) {
    Arr<Arr<CrossingKey>> chains;
    GraphUtil::extractChains(m_graph, chains);
    for (Arr<CrossingKey> const& chain : chains) {
      Arr<double[3]>& polyline = polylines.extend();
      polyline.reserve(chain.size());
      for (CrossingKey const& key : chain) polyline.append(m_pnts.find(key)->second);
    }
  }

 private:
  bool liesInPlane(int const (&corners)[3]) const {
    return std::all_of(corners, corners + 3, [&](int corner) {
      double uv[2], dist = 0;
      return !m_plane.projectPntToSurf(m_vertices[corner], uv, &dist) && dist <= DOUBLE_EPS;
    });
  }

  // An end of the edge on the plane counts before a crossing inside, the second end before the first.
  std::optional<Crossing> findCrossing(int a, int b) const {
    XYZ const start = m_vertices[a], end = m_vertices[b];
    double const startDist = vecDot(start - m_origin, m_normal), endDist = vecDot(end - m_origin, m_normal);
    if (std::abs(endDist) < DOUBLE_EPS) return Crossing{{-b, -b}, end};
    if (std::abs(startDist) < DOUBLE_EPS) return Crossing{{-a, -a}, start};
    if (startDist * endDist > 0) return std::nullopt;
    double const t = endDist / (endDist - startDist);
    return Crossing{std::minmax({a, b}), t * start + (1 - t) * end};
  }

  double const (*m_vertices)[3];
  Plane const& m_plane;
  XYZ m_origin, m_normal;
  crs::Map<CrossingKey, XYZ> m_pnts;
  crs::Map<CrossingKey, crs::Set<CrossingKey>> m_graph;
};

}

void GPolyMeshUtil::intersectWithPlane(double const (*vertices)[3], Arr<int[3]> const& triangles, Plane const& plane,
                                       Arr<Arr<double[3]>>& polylines) {
  PlaneSection section(vertices, plane);
  for (auto const& triangle : triangles) section.addTriangle(triangle);
  section.takePolylines(polylines);
}

// For a point and a counter-clockwise triangle in the parameters of one plane.
static bool isInTriangle(double const* uv, double const (&corners)[3][2]) {
  for (int k = 0; k < 3; ++k) {
    double side[2], toPnt[2];
    vecSub2d(corners[(k + 1) % 3], corners[k], side);
    vecSub2d(uv, corners[k], toPnt);
    // A point on the corner has no direction from it, and lies on this side.
    if (vecUnit2d(side, side) || vecUnit2d(toPnt, toPnt)) continue;
    if (vecCross2d(side, toPnt) < -DOUBLE_EPS) return false;
  }
  return true;
}

bool GPolyMeshUtil::intersectWithRay(double const (*vertices)[3], Arr<int[3]> const& triangles, GLine const* line,
                                     double* const pnt, double* const normal) {
  double lowest = UNSET_DOUBLE;
  for (auto const& triangle : triangles) {
    XYZ const corners[3] = {vertices[triangle[0]], vertices[triangle[1]], vertices[triangle[2]]};
    XYZ triangleNormal;
    if (vecCrossUnit(corners[1] - corners[0], corners[2] - corners[0], triangleNormal)) continue;
    Plane const plane(triangleNormal, corners[0]);
    double uv[2], param, hit[3];
    if (intersectPlaneWithLine(&plane, line, /*bounded=*/false, /*normalized=*/false, uv, &param, hit) != CSR_POINTS)
      continue;
    if (!(param < lowest)) continue;
    double cornerUVs[3][2];
    for (int k = 0; k < 3; ++k) (void)plane.projectPntToSurf(corners[k], cornerUVs[k]);
    if (!isInTriangle(uv, cornerUVs)) continue;
    lowest = param;
    std::copy_n(hit, 3, pnt);
    if (normal) std::copy_n(&triangleNormal.x, 3, normal);
  }
  return lowest < UNSET_DOUBLE;
}
