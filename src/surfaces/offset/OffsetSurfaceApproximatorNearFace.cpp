#include "surfaces/offset/OffsetSurfaceApproximatorNearFace.h"

#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/hermite/SplineSrfNode.h"
#include "topology/faces/Face.h"

OffsetSurfaceApproximatorNearFace::OffsetSurfaceApproximatorNearFace(double distance, Surface const* basis,
                                                                     double const (*domain)[2], Face const* face)
    : OffsetSurfaceApproximator(distance, basis, domain) {
  constexpr double NEAR = 2;
  Plane const* const plane = face ? surfaceCast<Plane>(face->getSurface()) : nullptr;
  if (!plane) return;
  double x[3], y[3], normal[3], origin[3], corners[2][2];
  plane->getVecs(x, y, normal, origin);
  m_toPlane = Trf(x, y, normal, origin);
  if (m_toPlane.invert() || face->getEnvelopeCorners(corners)) return;
  m_boxMin = XYZ(corners[0][0], corners[0][1], -NEAR);
  m_boxMax = XYZ(corners[1][0], corners[1][1], NEAR);
  m_isActive = true;
}

// The cell's surface stays about within the nodes and the points that their tangents reach on the other side of the cell.
bool OffsetSurfaceApproximatorNearFace::shouldCheckCell(SplineSrfNode const* node00, SplineSrfNode const* node10,
                                                        SplineSrfNode const* node01, SplineSrfNode const* node11,
                                                        double extentU, double extentV) const {
  struct {
    SplineSrfNode const* node;
    double inwardsU, inwardsV;
  } const corners[] = {{node00, extentU, extentV},
                       {node10, -extentU, extentV},
                       {node01, extentU, -extentV},
                       {node11, -extentU, -extentV}};
  Outline hull;
  for (auto const& [node, inwardsU, inwardsV] : corners) {
    XYZ const pnt(node->m_iPoint);
    for (XYZ reached : {pnt, pnt + XYZ(node->m_iTangent[0]) * inwardsU, pnt + XYZ(node->m_iTangent[1]) * inwardsV}) {
      m_toPlane.transformPoint(reached);
      hull.addPoint(reached);
    }
  }
  return hull.intersects(Outline(m_boxMin, m_boxMax));
}
