#include "Triangulation/delaunay/CornerWatch.h"

#include <algorithm>

#include "basalt/planar/VecArithmetic2d.h"

// Points that are closer to each other belong together. Along segments of length 1, pieces as short take a million.
static constexpr double NARROW = 1e-6;

CornerWatch::CornerWatch(PlanarMesh const& mesh)
    : m_mesh(mesh), m_segmentCounts(mesh.getVertexCount()), m_segments(mesh.getVertexCount(), GIVEN) {
  for (int v = 1; v < mesh.getVertexCount(); ++v) m_meshSize = std::max(m_meshSize, getDistance(0, v));
  for (int i = 0; i < mesh.getShellEdgeCount(); ++i) {
    int const e = mesh.getHalfEdgeOf(i);
    if (e == PlanarMesh::NONE) continue;
    ++m_segmentCounts[mesh.origin(e)];
    ++m_segmentCounts[mesh.destination(e)];
  }
}

double CornerWatch::getDistance(int a, int b) const { return vecDist2d(m_mesh.getPoint(a), m_mesh.getPoint(b)); }

void CornerWatch::addVertex(int vertex, int dividedEdge) {
  Segment segment = INSIDE;
  if (dividedEdge != PlanarMesh::NONE) {
    ++m_numDivisions;
    int const from = m_mesh.origin(dividedEdge), to = m_mesh.destination(dividedEdge);
    segment = m_segments[m_segments[from] == GIVEN ? to : from];
    if (segment == GIVEN) segment = {from, to};
  }
  m_segments.resize(std::max<size_t>(m_segments.size(), vertex + 1));
  m_segments[vertex] = segment;
}

bool CornerWatch::isInnerTriangle(int e) const {
  return isInside(m_mesh.origin(e)) && isInside(m_mesh.destination(e)) && isInside(m_mesh.apex(e));
}

bool CornerWatch::isNarrow(int e, double size) const {
  int const a = m_mesh.origin(e), b = m_mesh.destination(e), c = m_mesh.apex(e);
  double const longest = std::max({getDistance(a, b), getDistance(b, c), getDistance(c, a)});
  return m_mesh.orientationOf(a, b, c) < NARROW * size * longest;
}

// The angles across from such an edge are as small as the one between the segments. To mend them, these are divided closer
// to the corner, which then asks for the same on the other side of each segment, and so on around the corner. Two segments
// alone come to an end.
bool CornerWatch::cutsCorner(int e) const {
  int const a = m_mesh.origin(e), b = m_mesh.destination(e);
  Segment const &first = m_segments[a], &second = m_segments[b];
  if (first[0] < 0 || second[0] < 0 || first == second) return false;
  auto const corner = std::find_first_of(first.begin(), first.end(), second.begin(), second.end(),
                                         [this](int end, int other) { return getDistance(end, other) < NARROW; });
  return corner != first.end() && m_segmentCounts[*corner] > 2 && getDistance(a, b) < getDistance(*corner, a);
}
