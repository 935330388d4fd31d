#include "regions/polygons/PolygonGraph.h"

#include <algorithm>
#include <tuple>

#include "basalt/Debug.h"
#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/polygons/EdgeSplitter.h"
#include "regions/polygons/PolygonalRegion.h"
#include "regions/polygons/TraceRegions.h"

static char const A_SOURCE[] = "PolygonBooleans";

using Edge = PolygonGraphEdgeData;
using Polygon = Arr<double[2]>;

namespace {

bool isUsable(Polygon const& polygon, bool isRed) {
  if (polygon.empty()) return false;
  for (double const(&pnt)[2] : polygon) {
    if (std::fabs(pnt[0]) < UNSET_DOUBLE && std::fabs(pnt[1]) < UNSET_DOUBLE) continue;
    A_WARN(8, "A polygon with a point that isn't set was left out");
    return false;
  }
  if (!isRed || isPolygonClosed(polygon)) return true;
  return A_FAIL(false, 8, "Open polygons are only supported for the blue polygon right now, not the red");
}

// Row by row, because searches are fast when edges that follow each other lie close together.
std::vector<Polygon const*> arrange(Arr<Polygon> const& polygons, bool isRed) {
  std::vector<Polygon const*> usable;
  Outline2d box;
  for (Polygon const& polygon : polygons) {
    if (!isUsable(polygon, isRed)) continue;
    usable.push_back(&polygon);
    box.addPoint(polygon.front());
  }
  double const rowHeight = (box.m_max[1] - box.m_min[1]) / std::sqrt(usable.size());
  auto const getRow = [&](Polygon const* polygon) {
    return rowHeight > 0 ? std::floor((polygon->front()[1] - box.m_min[1]) / rowHeight) : 0;
  };
  std::stable_sort(usable.begin(), usable.end(), [&](Polygon const* a, Polygon const* b) {
    return std::pair(getRow(a), a->front()[0]) < std::pair(getRow(b), b->front()[0]);
  });
  return usable;
}

// Far from the origin, coordinates are coarser.
double findTolerance(std::vector<Polygon const*> const& red, std::vector<Polygon const*> const& blue) {
  constexpr double LEAST = 1e-8, ROUNDING = 1e-14;
  double tol = LEAST;
  for (auto const* polygons : {&red, &blue})
    for (Polygon const* polygon : *polygons)
      for (double const(&pnt)[2] : *polygon)
        tol = std::max({tol, ROUNDING * std::fabs(pnt[0]), ROUNDING * std::fabs(pnt[1])});
  return tol;
}

}

PolygonGraph::PolygonGraph(Arr<Polygon> const& red, Arr<Polygon> const& blue) {
  std::vector<Polygon const*> const usableRed = arrange(red, true), usableBlue = arrange(blue, false);
  m_tol = findTolerance(usableRed, usableBlue);
  m_vertices = VertexTable(1.5 * m_tol);
  std::size_t count = 0;
  for (auto const* polygons : {&usableRed, &usableBlue})
    for (Polygon const* polygon : *polygons) count += polygon->size();
  m_edges.reserve(count);
  m_vertices.reserve(static_cast<int>(count));
  for (Polygon const* polygon : usableRed) addPolygon(*polygon, Edge::redLeft);
  for (Polygon const* polygon : usableBlue)
    addPolygon(*polygon, isPolygonClosed(*polygon) ? Edge::blueLeft : Edge::openEdge);
}

void PolygonGraph::addPolygon(Polygon const& polygon, PolygonGraphEdgeData::Flag flag) {
  int const first = m_vertices.findOrAdd(polygon.front());
  int last = first;
  for (int i = 1; i < polygon.size(); ++i) {
    // A vertex that came in between may be closer to the first point by now.
    bool const isClosing = flag != Edge::openEdge && i + 1 == polygon.size();
    int const vertex = isClosing ? first : m_vertices.findOrAdd(polygon[i]);
    m_edges.emplace_back(last, vertex, flag);
    last = vertex;
  }
}

void PolygonGraph::removeTrivialEdges() {
  std::erase_if(m_edges, [](Edge const& edge) { return edge.start == edge.end; });
  m_faces = {};
}

void PolygonGraph::splitAtIntersections() {
  removeTrivialEdges();
  EdgeSplitter(m_vertices, m_tol, m_edges).split();
  mergeEdges();
}

// Two boundaries of one colour in one place cancel each other: the area goes on.
void PolygonGraph::mergeEdges() {
  std::sort(m_edges.begin(), m_edges.end(),
            [](Edge const& a, Edge const& b) { return std::tie(a.start, a.end) < std::tie(b.start, b.end); });
  std::size_t count = 0;
  for (Edge const& edge : m_edges) {
    if (count > 0 && m_edges[count - 1].joins(edge)) {
      std::uint8_t& flags = m_edges[count - 1].flags;
      flags = ((flags ^ edge.flags) & Edge::AREAS) | ((flags | edge.flags) & ~Edge::AREAS);
    } else {
      m_edges[count++] = edge;
    }
  }
  m_edges.resize(count);
  std::erase_if(m_edges, [](Edge const& edge) { return !edge.getBounded() && !edge.isOpen(); });
}

void PolygonGraph::classifyEdges() {
  m_faces = PlanarFaces(m_vertices.getPoints(), m_edges, m_tol);
  cutAlongOpenEdges();
  for (int i = 0; i < static_cast<int>(m_edges.size()); ++i) {
    unsigned const left = m_faces.getArea(m_faces.getFace(2 * i)), right = m_faces.getArea(m_faces.getFace(2 * i + 1));
    m_edges[i].flags = static_cast<std::uint8_t>(left | right << 1);
  }
}

void PolygonGraph::cutAlongOpenEdges() {
  crs::MultiMap<int, int> neighbours;  // parts of the red area on both sides of a line
  std::vector<int> leftFaces;
  for (int i = 0; i < static_cast<int>(m_edges.size()); ++i) {
    if (!m_edges[i].isOpen()) continue;
    int const half = m_edges[i].flags & Edge::openEdge ? 2 * i : 2 * i + 1;
    int const left = m_faces.getFace(half), right = m_faces.getFace(PlanarFaces::getOtherHalf(half));
    if (left == right || !(m_faces.getArea(left) & m_faces.getArea(right) & Edge::redLeft)) continue;
    leftFaces.push_back(left);
    neighbours.emplace(left, right);
    neighbours.emplace(right, left);
  }

  crs::Map<int, bool> isBlue;
  for (int const left : leftFaces) {
    if (!isBlue.emplace(left, true).second) continue;
    std::vector<int> reached = {left};
    while (!reached.empty()) {
      int const face = reached.back();
      reached.pop_back();
      auto const [first, last] = neighbours.equal_range(face);
      for (auto it = first; it != last; ++it)
        if (isBlue.emplace(it->second, !isBlue[face]).second) reached.push_back(it->second);
    }
  }
  for (auto const& [face, blue] : isBlue)
    if (blue) m_faces.changeArea(face, Edge::blueLeft);
}

Arr<Arr<Arr<double[2]>>> PolygonGraph::getRegions(IsWanted isWanted) const {
  A_REQUIRE(m_faces.getNumHalves() == 2 * static_cast<int>(m_edges.size()), {});
  std::vector<bool> wantedFaces(m_faces.getNumFaces());
  for (int face = 0; face < m_faces.getNumFaces(); ++face) {
    unsigned const area = m_faces.getArea(face);
    wantedFaces[face] = isWanted(area & Edge::redLeft, area & Edge::blueLeft);
  }
  return traceRegions(m_vertices.getPoints(), m_edges, m_faces, wantedFaces);
}

int PolygonGraph::extractNextPolygon(Arr<double[2]>* out) {
  if (!m_edges.empty()) {
    for (auto& region : getRegions([](bool red, bool blue) { return red || blue; }))
      for (auto& polygon : region) m_extracted.append(std::move(polygon));
    m_edges.clear();
    m_faces = {};
  }
  if (m_extracted.empty()) return 0;
  Arr<double[2]> polygon = std::move(m_extracted.back());
  m_extracted.remove(m_extracted.size() - 1);
  int const count = polygon.size();
  if (out) out->swap(polygon);
  return count;
}

void debugGraph(PolygonGraph* graph) {
  if (!graph) return;
  crs::Map<int, crs::Map<int, unsigned>> neighbours;
  for (Edge const& edge : graph->m_edges)
    neighbours[edge.start][edge.end] = neighbours[edge.end][edge.start] = edge.flags;
  constexpr char const* LABELS[] = {"r-", "r+", "b-", "b+"};
  for (auto const& [vertex, edges] : neighbours) {
    UV const pnt = graph->m_vertices[vertex];
    dbgPrintf("Node %d (%g, %g) connected to ", vertex, pnt.u, pnt.v);
    for (auto const& [neighbour, flags] : edges) {
      dbgPrintf("%d (", neighbour);
      for (int i = 0; i < 4; ++i)
        if (flags >> i & 1) dbgPrintf("%s", LABELS[i]);
      dbgPrintf(") ");
    }
    dbgPrintf("\n");
  }
}
