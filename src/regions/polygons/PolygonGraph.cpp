/*
 * Turns red and blue polygons into a graph of vertices and edges, cuts it where edges meet, finds
 * the colours of each face and traces the outlines of the faces that are wanted. The steps share
 * the vertices, their numbers and the edges, each working on what the one before left there. Faces
 * and halves refer to edges by index, so they hold only as long as the edges stay as they were in
 * classifyEdges(). Tracing therefore comes last, and extractNextPolygon() empties the graph when
 * it first traces.
 */
#include "regions/polygons/PolygonGraph.h"

#include <algorithm>
#include <tuple>

#include "basalt/Debug.h"
#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/polygons/EdgeSplitter.h"
#include "regions/polygons/PolygonalRegion.h"

static char const A_SOURCE[] = "PolygonBooleans";

using Edge = PolygonGraphEdgeData;
using Polygon = Arr<double[2]>;

namespace {

// The comparison is negated so that NaN, for which each comparison is false, counts as not set.
bool arePointsSet(Arr<Polygon> const& polygons) {
  for (Polygon const& polygon : polygons)
    for (double const(&pnt)[2] : polygon)
      if (!(std::fabs(pnt[0]) < UNSET_DOUBLE && std::fabs(pnt[1]) < UNSET_DOUBLE)) return false;
  return true;
}

bool isUsable(Polygon const& polygon, bool isRed) {
  if (polygon.empty()) return false;
  if (!isRed || isPolygonClosed(polygon)) return true;
  return A_FAIL(false, 8, "Open polygons are only supported for the blue polygon right now, not the red");
}

struct GivenPolygon {
  Polygon const* polygon;
  int firstNumber;  // of its points
};

// Row by row, because searches are fast when edges that follow each other lie close together. The numbers keep the order in
// which the polygons were given.
std::vector<GivenPolygon> arrange(Arr<Polygon> const& polygons, bool isRed, int* numPoints) {
  std::vector<GivenPolygon> usable;
  Outline2d box;
  for (Polygon const& polygon : polygons) {
    if (!isUsable(polygon, isRed)) continue;
    // Polygons left out use up no numbers. After a red square of 5 points the next polygon starts
    // at 5, and blue goes on where red ended.
    usable.push_back({&polygon, *numPoints});
    *numPoints += polygon.size();
    box.addPoint(polygon.front());
  }
  // About as many rows as the root of the number of polygons: 100 of them over a height of 50 give
  // rows 5 high. When all first points are level the height is 0, and getPlace() puts everything
  // into one row.
  double const rowHeight = (box.m_max[1] - box.m_min[1]) / std::sqrt(usable.size());
  auto const getPlace = [&](GivenPolygon const& given) {
    UV const pnt = given.polygon->front();
    return std::pair(rowHeight > 0 ? std::floor((pnt.v - box.m_min[1]) / rowHeight) : 0, pnt.u);
  };
  std::stable_sort(usable.begin(), usable.end(),
                   [&](GivenPolygon const& a, GivenPolygon const& b) { return getPlace(a) < getPlace(b); });
  return usable;
}

// Far from the origin, coordinates are coarser.
double findTolerance(std::vector<GivenPolygon> const& red, std::vector<GivenPolygon> const& blue) {
  // Rounding takes over where a coordinate exceeds 1e6: at 5e7 the tolerance is 5e-7.
  constexpr double LEAST = 1e-8, ROUNDING = 1e-14;
  double tol = LEAST;
  for (auto const* polygons : {&red, &blue})
    for (GivenPolygon const& given : *polygons)
      for (double const(&pnt)[2] : *given.polygon)
        tol = std::max({tol, ROUNDING * std::fabs(pnt[0]), ROUNDING * std::fabs(pnt[1])});
  return tol;
}

}

PolygonGraph::PolygonGraph(Arr<Polygon> const& red, Arr<Polygon> const& blue)
    : m_isRefused(!arePointsSet(red) || !arePointsSet(blue)) {
  if (m_isRefused) {
    A_WARN(8, "A polygon has a point that isn't set");
    return;
  }
  int numPoints = 0;
  std::vector<GivenPolygon> const usableRed = arrange(red, true, &numPoints);
  std::vector<GivenPolygon> const usableBlue = arrange(blue, false, &numPoints);
  m_tol = findTolerance(usableRed, usableBlue);
  m_vertices = VertexTable(1.5 * m_tol);
  m_edges.reserve(numPoints);
  m_vertices.reserve(numPoints);
  m_numbers.reserve(numPoints);
  // The side is provisional. A boundary needs only sides that differ, so the sense of the polygon
  // doesn't matter, and classifyEdges() writes the true sides later.
  for (GivenPolygon const& given : usableRed) addPolygon(*given.polygon, Edge::redLeft, given.firstNumber);
  for (GivenPolygon const& given : usableBlue) {
    addPolygon(*given.polygon, isPolygonClosed(*given.polygon) ? Edge::blueLeft : Edge::openEdge, given.firstNumber);
  }
}

void PolygonGraph::addPolygon(Polygon const& polygon, PolygonGraphEdgeData::Flag flag, int firstNumber) {
  int const first = addVertex(polygon.front(), firstNumber);
  int last = first;
  for (int i = 1; i < polygon.size(); ++i) {
    // A vertex that came in between may be closer to the first point by now.
    bool const isClosing = flag != Edge::openEdge && i + 1 == polygon.size();
    int const vertex = isClosing ? first : addVertex(polygon[i], firstNumber + i);
    m_edges.emplace_back(last, vertex, flag);
    last = vertex;
  }
}

int PolygonGraph::addVertex(double const* pnt, int number) {
  int const vertex = m_vertices.findOrAdd(pnt);
  if (vertex == static_cast<int>(m_numbers.size())) m_numbers.push_back(number);
  // Polygons are added row by row, so a later point may have the lower number: a vertex met first
  // as point 12 and then as point 3 gets 3.
  m_numbers[vertex] = std::min(m_numbers[vertex], number);
  return vertex;
}

void PolygonGraph::removeTrivialEdges() {
  std::erase_if(m_edges, [](Edge const& edge) { return edge.start == edge.end; });
  // Halves are found by the index of their edge, which has just changed.
  m_faces = {};
}

// Where a boundary runs on one side of the box that both colours have in common, a straight line does as well: what it
// changes lies beside the box, and so outside the other colour. Open lines cut the whole red area, wherever they run.
void PolygonGraph::joinEdgesOutside() {
  if (std::any_of(m_edges.begin(), m_edges.end(), [](Edge const& edge) { return edge.isOpen(); })) return;
  Outline2d const box = findCommonBox();
  // One bit for each side of the box: 1 left, 2 right, 4 below, 8 above, and 0 for a point within.
  // A point to the left and above has 9, one straight above 8. Their common bit 8 says that the
  // line between them stays above the box.
  auto const getSides = [&](int vertex) {
    UV const pnt = m_vertices[vertex];
    return (pnt.u < box.m_min[0]) | (pnt.u > box.m_max[0]) << 1 | (pnt.v < box.m_min[1]) << 2 |
           (pnt.v > box.m_max[1]) << 3;
  };
  // The lines may cross each other. When each replaces more sides than this, there are too few of them for that to cost
  // much.
  auto const mostKept = static_cast<std::size_t>(4 * std::sqrt(m_edges.size()));
  std::size_t first = 0, count = 0;
  int start = 0, end = -1, sides = 0;  // of the last run, the edges kept from the first one on
  unsigned area = 0;
  auto const join = [&] {
    // Short runs stay as they are. A run that comes back to its start encloses nothing of the box
    // and shrinks to an edge with equal ends, which removeTrivialEdges() drops later. Before the
    // first edge, start and end differ and the count is 0, so nothing is written.
    if (start != end && count - first <= mostKept) return;
    m_edges[first] = Edge(start, end, area);
    count = first + 1;
  };
  for (Edge const& edge : m_edges) {
    // Edges are stored from the lower index to the higher. The side with the colour tells which
    // way the polygon was given, and only in that direction does one edge continue the other.
    int const direction = edge.getArea(0) ? 0 : 1, from = edge.getEnd(1 - direction), to = edge.getEnd(direction);
    int const beside = getSides(from) & getSides(to);
    if (from == end && edge.getArea(direction) == area && (sides & beside)) {
      // One side must be common to the whole run, not just to neighbours: 9 and then 8 leave 8,
      // after which an edge with 1 starts a new run.
      sides &= beside;
    } else {
      join();
      first = count;
      start = from;
      sides = beside;
      area = edge.getArea(direction);
    }
    end = to;
    m_edges[count++] = edge;
  }
  join();
  m_edges.resize(count);
}

// With a margin, because vertices and edges that come close touch.
Outline2d PolygonGraph::findCommonBox() const {
  Outline2d red, blue;
  for (Edge const& edge : m_edges)
    (edge.getBounded() == Edge::redLeft ? red : blue).addPoint(m_vertices[edge.getEnd(edge.getArea(0) ? 1 : 0)]);
  double const margin = 100 * m_tol;
  for (int k = 0; k < 2; ++k) {
    // Red from 0 to 10 and blue from 6 to 20 leave 6 to 10. When the colours lie far apart, the
    // minimum exceeds the maximum: with blue from 20 to 30, all red is left of 20 and all blue
    // right of 10, so whole polygons shrink away.
    red.m_min[k] = std::max(red.m_min[k], blue.m_min[k]) - margin;
    red.m_max[k] = std::min(red.m_max[k], blue.m_max[k]) + margin;
  }
  return red;
}

void PolygonGraph::splitAtIntersections() {
  removeTrivialEdges();
  EdgeSplitter(m_vertices, m_tol, m_edges, m_numbers).split();
  // Only after the split do boundaries that overlap consist of edges with the same two ends.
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
      // Areas cancel in pairs, while openEdge stays once either has it. Two red edges of one
      // direction give 1 ^ 1 = 0, and of opposite directions 1 ^ 2 = 3, red on both sides; neither
      // bounds anything, and both go below. Red with blue gives 1 ^ 4 = 5, a boundary of both.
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
  // Comes before the cut, which takes the left side of a line from these halves.
  orderHalves();
  cutAlongOpenEdges();
  for (int i = 0; i < static_cast<int>(m_edges.size()); ++i) {
    unsigned const left = m_faces.getArea(m_faces.getFace(2 * i)), right = m_faces.getArea(m_faces.getFace(2 * i + 1));
    // Red on the left (1) and both colours on the right (5) give 1 | 10 = 11. The flag openEdge is
    // lost here, so lines can't be told from other edges afterwards.
    m_edges[i].flags = static_cast<std::uint8_t>(left | right << 1);
  }
}

void PolygonGraph::orderHalves() {
  std::vector<std::tuple<int, int, int>> halves;
  halves.reserve(m_edges.size());
  for (Edge const& edge : m_edges) {
    int const start = m_numbers[edge.start], end = m_numbers[edge.end], half = 2 * static_cast<int>(halves.size());
    // Indices follow the rows, numbers the order given. If the start has number 9 and the end 2,
    // the half that runs back is taken and sorted as 2, 9.
    halves.emplace_back(std::min(start, end), std::max(start, end),
                        start < end ? half : PlanarFaces::getOtherHalf(half));
  }
  std::sort(halves.begin(), halves.end());
  m_halves.clear();
  m_halves.reserve(halves.size());
  for (auto const& half : halves) m_halves.push_back(std::get<2>(half));
}

void PolygonGraph::cutAlongOpenEdges() {
  crs::MultiMap<int, int> neighbours;  // parts of the red area on both sides of a line
  std::vector<int> leftFaces;
  for (int const half : m_halves) {
    if (!m_edges[half / 2].isOpen()) continue;
    int const left = m_faces.getFace(half), right = m_faces.getFace(PlanarFaces::getOtherHalf(half));
    // The same face on both sides means that the line ends inside it and separates nothing.
    if (left == right || !(m_faces.getArea(left) & m_faces.getArea(right) & Edge::redLeft)) continue;
    leftFaces.push_back(left);
    neighbours.emplace(left, right);
    neighbours.emplace(right, left);
  }

  crs::Map<int, bool> isBlue;
  // Colours spread from the first line of each connected group, so the order of the halves fixes
  // which part is blue. Two lines across a square give blue, not blue, blue. Three parts around
  // one point can't alternate: the first is blue and the other two are not.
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

std::vector<TracedPolygon> PolygonGraph::trace(IsWanted isWanted, bool startsAtLowest) const {
  // Fails when the faces weren't found for the present edges. An empty graph passes, with 0 on
  // both sides, and gives no polygons.
  A_REQUIRE(m_faces.getNumHalves() == 2 * static_cast<int>(m_edges.size()), {});
  std::vector<bool> wantedFaces(m_faces.getNumFaces());
  for (int face = 0; face < m_faces.getNumFaces(); ++face) {
    unsigned const area = m_faces.getArea(face);
    wantedFaces[face] = isWanted(area & Edge::redLeft, area & Edge::blueLeft);
  }
  return tracePolygons(m_vertices.getPoints(), m_edges, m_faces, m_halves, wantedFaces, startsAtLowest);
}

Err PolygonGraph::getRegions(IsWanted isWanted, Arr<Arr<Arr<double[2]>>>& regions, bool startsAtLowest) const {
  if (m_isRefused) return ERR_BAD_ARGUMENTS;
  regions = groupIntoRegions(trace(isWanted, startsAtLowest));
  return ERR_SUCCESS;
}

int PolygonGraph::extractNextPolygon(Arr<double[2]>* out) {
  if (!m_edges.empty()) {
    std::vector<TracedPolygon> polygons =
        trace([](bool red, bool blue) { return red || blue; }, /*startsAtLowest=*/false);
    // Stored backwards, because polygons are taken from the end.
    for (auto polygon = polygons.rbegin(); polygon != polygons.rend(); ++polygon)
      m_extracted.append(std::move(polygon->points));
    m_edges.clear();
    m_faces = {};
  }
  if (m_extracted.empty()) return 0;
  Arr<double[2]> polygon = std::move(m_extracted.back());
  m_extracted.remove(m_extracted.size() - 1);
  // Counted before the swap, which puts the caller's old points here. Without an output array the
  // polygon is taken out all the same.
  int const count = polygon.size();
  if (out) out->swap(polygon);
  return count;
}

void debugGraph(PolygonGraph* graph) {
  if (!graph) return;
  // Each edge is listed at both its ends with the same flags, so left (-) and right (+) are seen
  // from the lower index in both places.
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
