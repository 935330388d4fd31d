#include "Triangulation/delaunay/CornerWatch.h"

#include <algorithm>
#include <cmath>

#include "basalt/geometry/UV.h"
#include "basalt/planar/VecArithmetic2d.h"

// Well above the size at which a refinement counts as endless.
static constexpr double SMALLEST_SIDE = 1000 * DOUBLE_EPS;

void CornerWatch::addVertex(int vertex, int dividedEdge) {
  Segment segment = INSIDE;
  if (dividedEdge != PlanarMesh::NONE) {
    int const from = m_mesh.origin(dividedEdge), to = m_mesh.destination(dividedEdge);
    segment = !isGiven(from) ? m_segments[from] : !isGiven(to) ? m_segments[to] : Segment{from, to};
  }
  m_segments.resize(std::max<size_t>(m_segments.size(), vertex + 1));
  m_segments[vertex] = segment;
}

bool CornerWatch::isTooShort(int e) const {
  int const a = m_mesh.origin(e), b = m_mesh.destination(e);
  return isGiven(a) && isGiven(b) && vecDist2d(m_mesh.getPoint(a), m_mesh.getPoint(b)) < SMALLEST_SIDE;
}

bool CornerWatch::isNarrowPlace(int e) const {
  int const a = m_mesh.origin(e), b = m_mesh.destination(e), c = m_mesh.apex(e);
  if (isInside(a) || isInside(b) || isInside(c)) return false;
  double const *p = m_mesh.getPoint(a), *q = m_mesh.getPoint(b), *r = m_mesh.getPoint(c);
  double const longest = std::sqrt(std::max({vecDist2dSqr(p, q), vecDist2dSqr(q, r), vecDist2dSqr(r, p)}));
  return m_mesh.orientationOf(a, b, c) < SMALLEST_SIDE * longest;
}

bool CornerWatch::isObtuse(int e) const {
  UV const apex(m_mesh.getPoint(m_mesh.apex(e)));
  return vecDot2d(UV(m_mesh.getPoint(m_mesh.origin(e))) - apex, UV(m_mesh.getPoint(m_mesh.destination(e))) - apex) < 0;
}

// Segments that share an end are divided at equal distances from it. Whatever edge joins them there, the angles across
// from it are as small as the one between the segments.
bool CornerWatch::cutsCorner(int e) const {
  int const a = m_mesh.origin(e), b = m_mesh.destination(e);
  Segment const &first = m_segments[a], &second = m_segments[b];
  if (first[0] < 0 || second[0] < 0 || first == second) return false;
  auto const getDistance = [this](int from, int to) { return vecDist2d(m_mesh.getPoint(from), m_mesh.getPoint(to)); };
  auto const corner = std::find_first_of(first.begin(), first.end(), second.begin(), second.end(),
                                         [&](int end, int other) { return getDistance(end, other) < SMALLEST_SIDE; });
  if (corner == first.end()) return false;
  double const distance = getDistance(*corner, a);
  constexpr double TOLERANCE = 1e-3;  // the distances are powers of two
  return getDistance(a, b) < distance && std::abs(getDistance(*corner, b) - distance) < TOLERANCE * distance;
}
