#include "regions/polygons/EdgeSplitter.h"

#include <algorithm>
#include <tuple>

#include "Triangulation/delaunay/ExactPredicates.h"
#include "regions/polygons/VertexTable.h"

namespace {

// On which sides of a line the ends of a segment lie, and how far away: as areas, twice those of the triangles.
struct Sides {
  double start, end;
  double closeSqr;  // what the tolerance comes to, squared

  Sides(Segment2d const& line, Segment2d const& segment, double tol)
      : start(orientation(line.start, line.end, segment.start)),
        end(orientation(line.start, line.end, segment.end)),
        closeSqr(tol * tol * vecDist2dSqr(line.start, line.end)) {}

  bool areOpposite() const { return (start > 0 && end < 0) || (start < 0 && end > 0); }
  bool areApart() const { return (start > 0) == (end > 0) && !isClose(start) && !isClose(end); }
  bool isClose(double side) const { return side * side <= closeSqr; }
};

// Settles most pairs without a look at their directions, and with one branch.
inline bool areApart(Segment2d const& a, Segment2d const& b, double margin) {
  auto const getGap = [](double a0, double a1, double b0, double b1) {
    return std::max(std::min(b0, b1) - std::max(a0, a1), std::min(a0, a1) - std::max(b0, b1));
  };
  return std::max(getGap(a.start.u, a.end.u, b.start.u, b.end.u), getGap(a.start.v, a.end.v, b.start.v, b.end.v)) >
         margin;
}

}

void EdgeSplitter::split() {
  do {
    findCuts();
    numberCrossings();
    applyCuts();
  } while (m_firstNew < static_cast<int>(m_edges.size()));
}

void EdgeSplitter::findCuts() {
  m_segments.clear();
  m_segments.reserve(m_edges.size());
  for (PolygonGraphEdgeData const& edge : m_edges) m_segments.push_back({m_vertices[edge.start], m_vertices[edge.end]});
  m_cuts.clear();
  std::vector<int> const edges = findEdgesAroundNewOnes();
  std::vector<Segment2d> segments;
  segments.reserve(edges.size());
  for (int const edge : edges) segments.push_back(m_segments[edge]);
  auto const firstNew = std::lower_bound(edges.begin(), edges.end(), m_firstNew) - edges.begin();
  SegmentTree(segments, m_tol).findPairs(static_cast<int>(firstNew), [&](int i, int first, int last) {
    Segment2d const segment = segments[i], *const others = segments.data();
    double const margin = 2 * m_tol;
    for (int j = first; j < last; ++j)
      if (!areApart(segment, others[j], margin)) cutWhereTheyMeet(edges[i], edges[j]);
  });
}

// With the new ones themselves. A small window leaves most of a large polygon as it was.
std::vector<int> EdgeSplitter::findEdgesAroundNewOnes() const {
  Outline2d box;
  for (std::size_t i = m_firstNew; i < m_segments.size(); ++i) {
    box.addPoint(m_segments[i].start);
    box.addPoint(m_segments[i].end);
  }
  Segment2d const diagonal = {UV(box.m_min), UV(box.m_max)};
  std::vector<int> edges;
  for (int i = 0; i < static_cast<int>(m_segments.size()); ++i)
    if (i >= m_firstNew || !areApart(m_segments[i], diagonal, 2 * m_tol)) edges.push_back(i);
  return edges;
}

void EdgeSplitter::cutWhereTheyMeet(int i, int j) {
  Segment2d const &a = m_segments[i], &b = m_segments[j];
  Sides const ofB(a, b, m_tol);
  if (ofB.areApart()) return;
  Sides const ofA(b, a, m_tol);
  if (ofA.areApart()) return;
  bool touch = false;
  if (ofB.isClose(ofB.start)) touch |= cutAt(m_edges[j].start, i);
  if (ofB.isClose(ofB.end)) touch |= cutAt(m_edges[j].end, i);
  if (ofA.isClose(ofA.start)) touch |= cutAt(m_edges[i].start, j);
  if (ofA.isClose(ofA.end)) touch |= cutAt(m_edges[i].end, j);
  if (touch || !ofA.areOpposite() || !ofB.areOpposite()) return;

  int const vertex = m_vertices.findOrAdd(a.start + (a.end - a.start) * (ofA.start / (ofA.start - ofA.end)));
  addCut(vertex, i);
  addCut(vertex, j);
}

// The vertex lies close to the edge's line. True when that is between its ends.
bool EdgeSplitter::cutAt(int vertex, int edge) {
  if (vertex == m_edges[edge].start || vertex == m_edges[edge].end) return false;
  Segment2d const& segment = m_segments[edge];
  UV const pnt = m_vertices[vertex], dir = segment.end - segment.start;
  if (vecDot2d(pnt - segment.start, dir) <= 0 || vecDot2d(pnt - segment.end, dir) >= 0) return false;
  addCut(vertex, edge);
  return true;
}

void EdgeSplitter::addCut(int vertex, int edge) {
  if (vertex == m_edges[edge].start || vertex == m_edges[edge].end) return;
  UV const start = m_segments[edge].start, dir = m_segments[edge].end - start;
  m_cuts.push_back({edge, vecDot2d(m_vertices[vertex] - start, dir) / vecLength2d(dir), vertex});
}

// Edge by edge, in the order of the numbers of their ends, and along each edge from the lower one.
void EdgeSplitter::numberCrossings() {
  int const numOld = static_cast<int>(m_numbers.size());
  std::vector<std::tuple<int, int, double, int>> crossings;
  for (Cut const& cut : m_cuts) {
    if (cut.vertex < numOld) continue;
    int const start = m_numbers[m_edges[cut.edge].start], end = m_numbers[m_edges[cut.edge].end];
    crossings.emplace_back(std::min(start, end), std::max(start, end), start < end ? cut.position : -cut.position,
                           cut.vertex);
  }
  std::sort(crossings.begin(), crossings.end());
  int next = numOld == 0 ? 0 : *std::max_element(m_numbers.begin(), m_numbers.end()) + 1;
  m_numbers.resize(m_vertices.getPoints().size(), -1);
  for (auto const& crossing : crossings) {
    int& number = m_numbers[std::get<3>(crossing)];
    if (number < 0) number = next++;
  }
}

void EdgeSplitter::applyCuts() {
  // Of cuts that are closer, all but one wait for the next time: a part between them might be longer than the edge.
  double const leastApart = 6 * m_tol;
  std::sort(m_cuts.begin(), m_cuts.end(), [](Cut const& a, Cut const& b) {
    return std::tie(a.edge, a.position, a.vertex) < std::tie(b.edge, b.position, b.vertex);
  });
  std::vector<PolygonGraphEdgeData> parts;
  parts.reserve(2 * m_cuts.size());
  auto cut = m_cuts.begin();
  m_firstNew = 0;
  for (int i = 0; i < static_cast<int>(m_edges.size()); ++i) {
    PolygonGraphEdgeData const edge = m_edges[i];
    if (cut == m_cuts.end() || cut->edge != i) {
      m_edges[m_firstNew++] = edge;
      continue;
    }
    int last = edge.start;
    for (double reached = -leastApart; cut != m_cuts.end() && cut->edge == i; ++cut) {
      if (cut->position - reached < leastApart) continue;
      parts.emplace_back(last, cut->vertex, edge.flags);
      last = cut->vertex;
      reached = cut->position;
    }
    parts.emplace_back(last, edge.end, edge.flags);
  }
  m_edges.resize(m_firstNew);
  m_edges.insert(m_edges.end(), parts.begin(), parts.end());
}
