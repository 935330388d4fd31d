/*
 * Finds where a point lies in a triangulation by jumping to a close vertex and walking on from
 * triangle to triangle. The jump compares a few candidate edges, settles points on the chosen edge
 * itself and turns it to have the point on its left. The walk keeps to that condition until it
 * reaches the place or the rim of the mesh.
 */
#include "Triangulation/delaunay/MeshLocator.h"

#include <cmath>

#include "Triangulation/delaunay/VoraltException.h"
#include "basalt/planar/VecArithmetic2d.h"

static constexpr double MAX_COORDINATE = 1e10;

static bool isAt(double const* vertex, PlanarMesh::Point const& point) {
  return vertex[0] == point[0] && vertex[1] == point[1];
}

MeshPlace MeshLocator::locatePoint(PlanarMesh::Point const& point, int start) {
  int nearest = start;
  double leastDistance = vecDist2dSqr(m_mesh.getPoint(m_mesh.origin(start)), point.data());
  auto const tryEdge = [&](int e) {
    // The remembered edge may have been taken out since, and a random number may hit an unused
    // one.
    if (!m_mesh.isUsed(e) || !m_mesh.hasFace(e)) return;
    double const distance = vecDist2dSqr(m_mesh.getPoint(m_mesh.origin(e)), point.data());
    if (distance >= leastDistance) return;
    leastDistance = distance;
    nearest = e;
  };
  if (m_recent != PlanarMesh::NONE) tryEdge(m_recent);
  // With 3000 half-edges the limit is 1000: 11 * 4^3 = 704 is below it and 11 * 5^3 = 1375 is not,
  // so the count rises to five. It never falls again.
  int const edgeCount = m_mesh.getHalfEdgeCount();
  while (11.0 * m_sampleCount * m_sampleCount * m_sampleCount < edgeCount / 3) ++m_sampleCount;
  for (int i = 0; i < m_sampleCount; ++i) tryEdge(m_random.choose(edgeCount));

  double const *from = m_mesh.getPoint(m_mesh.origin(nearest)), *to = m_mesh.getPoint(m_mesh.destination(nearest));
  if (isAt(from, point)) return {MeshPlace::ON_VERTEX, nearest};
  if (isAt(to, point)) return {MeshPlace::ON_VERTEX, m_mesh.next(nearest)};
  double const side = orientation(from, to, point.data());
  if (side < 0) {
    if (!m_mesh.hasFace(nearest ^ 1)) return {MeshPlace::OUTSIDE, nearest};
    nearest ^= 1;
  }
  bool const isBetweenEnds = (from[0] < point[0]) == (point[0] < to[0]) && (from[1] < point[1]) == (point[1] < to[1]);
  if (side == 0 && isBetweenEnds) return {MeshPlace::ON_EDGE, nearest};
  return walkToPoint(point, nearest);
}

MeshPlace MeshLocator::walkToPoint(PlanarMesh::Point const& point, int start) const {
  if (std::abs(point[0]) > MAX_COORDINATE || std::abs(point[1]) > MAX_COORDINATE) abortVoralt();
  int e = start;
  // Rounding can turn triangles over. The way among them may come back to a half-edge, and would then go round for ever.
  for (int stepsLeft = m_mesh.getHalfEdgeCount(); stepsLeft > 0; --stepsLeft) {
    double const* const from = m_mesh.getPoint(m_mesh.origin(e));
    double const* const to = m_mesh.getPoint(m_mesh.destination(e));
    double const* const apex = m_mesh.getPoint(m_mesh.apex(e));
    if (isAt(apex, point)) return {MeshPlace::ON_VERTEX, m_mesh.prev(e)};
    double const beyondPrev = orientation(from, apex, point.data());
    double const beyondNext = orientation(apex, to, point.data());
    bool goesLeft = beyondPrev > 0;
    if (beyondPrev > 0 && beyondNext > 0) {
      // Beyond both sides, the perpendicular to e through the apex decides: for e from (0, 0) to
      // (4, 0), apex (2, 1) and point (1, 5), the product is 4, so the way goes left.
      goesLeft = (apex[0] - point[0]) * (to[0] - from[0]) + (apex[1] - point[1]) * (to[1] - from[1]) > 0;
    } else if (beyondPrev <= 0 && beyondNext <= 0) {
      if (beyondPrev == 0) return {MeshPlace::ON_EDGE, m_mesh.prev(e)};
      if (beyondNext == 0) return {MeshPlace::ON_EDGE, m_mesh.next(e)};
      return {MeshPlace::IN_TRIANGLE, e};
    }
    int const crossed = goesLeft ? m_mesh.prev(e) : m_mesh.next(e);
    if (!m_mesh.hasFace(crossed ^ 1)) return {MeshPlace::OUTSIDE, crossed};
    // The twin has the point on its left again, so the next step needs to test only the two other
    // sides.
    e = crossed ^ 1;
  }
  abortVoralt();
}
