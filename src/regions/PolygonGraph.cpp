/*
 * Turns red and blue polygons into one graph of vertices and edges, from which regions can be
 * picked by colour. splitAtIntersections cuts the edges where they meet and merges those that
 * coincide; classifyEdges then builds the faces and writes their colours back to the edges. After
 * that getRegions can trace the wanted faces, or extractNextPolygon can hand out the polygons one
 * by one. Faces are found by the number of an edge, so they are dropped when edges are removed
 * before splitting or after extraction.
 */
#include "regions/PolygonGraph.h"

#include <algorithm>
#include <tuple>

#include "basalt/Debug.h"
#include "basalt/Planar.h"
#include "basalt/Reports.h"
#include "regions/EdgeSplitter.h"
#include "regions/PolygonalRegion.h"
#include "regions/TraceRegions.h"

static char const A_SOURCE[] = "PolygonBooleans";

using Edge = PolygonGraphEdge;

PolygonGraph::PolygonGraph(Arr<Arr<double[2]>> const& red, Arr<Arr<double[2]>> const& blue) {
  for (Arr<double[2]> const& polygon : red) addPolygon(polygon, true);
  for (Arr<double[2]> const& polygon : blue) addPolygon(polygon, false);
}

void PolygonGraph::addPolygon(Arr<double[2]> const& polygon, bool isRed) {
  if (polygon.empty()) return;
  for (double const(&pnt)[2] : polygon) {
    if (std::isfinite(pnt[0]) && std::isfinite(pnt[1])) continue;
    A_WARN(8, "A polygon with a point that isn't finite was left out");
    return;
  }
  bool const isOpen = !isPolygonClosed(polygon);
  if (isOpen && isRed) {
    A_WARN(8, "Open polygons are only supported for the blue polygon right now, not the red");
    return;
  }
  // Red gets here only if it is closed, so an open polygon is blue and marks a line to cut along
  // rather than a border of an area.
  unsigned const flags = isRed ? Edge::redLeft : isOpen ? Edge::openEdge : Edge::blueLeft;
  int const first = m_vertices.findOrAdd(polygon.front());
  int last = first;
  for (int i = 1; i < polygon.size(); ++i) {
    // A vertex that came in between may be closer to the first point by now.
    bool const isClosing = !isOpen && i + 1 == polygon.size();
    int const vertex = isClosing ? first : m_vertices.findOrAdd(polygon[i]);
    m_edges.emplace_back(last, vertex, flags);
    last = vertex;
  }
}

void PolygonGraph::removeTrivialEdges() {
  // Neighbouring points that were taken for one vertex leave edges without length.
  std::erase_if(m_edges, [](Edge const& edge) { return edge.start == edge.end; });
  m_faces = {};
}

void PolygonGraph::splitAtIntersections() {
  removeTrivialEdges();
  EdgeSplitter(m_vertices, getPointTolerance(), m_edges).split();
  // Cutting can leave several edges between the same two vertices, so merging has to come after
  // it.
  mergeEdges();
}

// Two boundaries of one colour in one place cancel each other: the area goes on.
void PolygonGraph::mergeEdges() {
  // Sorting puts edges with the same ends side by side, so it is enough to compare each with the
  // last one kept.
  std::sort(m_edges.begin(), m_edges.end(),
            [](Edge const& a, Edge const& b) { return std::tie(a.start, a.end) < std::tie(b.start, b.end); });
  std::size_t count = 0;
  for (Edge const& edge : m_edges) {
    if (count > 0 && m_edges[count - 1].joins(edge)) {
      std::uint8_t& flags = m_edges[count - 1].flags;
      // Equal area bits cancel and different ones are kept: redLeft with redLeft gives none,
      // redLeft with blueLeft gives both. The other bits are gathered, so an edge that was open in
      // either stays open.
      flags = ((flags ^ edge.flags) & Edge::AREAS) | ((flags | edge.flags) & ~Edge::AREAS);
    } else {
      m_edges[count++] = edge;
    }
  }
  m_edges.resize(count);
  // Open edges bound no area but must stay, as cutAlongOpenEdges still needs them.
  std::erase_if(m_edges, [](Edge const& edge) { return !edge.getBounded() && !edge.isOpen(); });
}

void PolygonGraph::classifyEdges() {
  m_faces = PlanarFaces(m_vertices.getPoints(), m_edges);
  // This has to come before the loop, which reads the areas changed here and overwrites the flags
  // that tell open edges apart.
  cutAlongOpenEdges();
  for (int i = 0; i < static_cast<int>(m_edges.size()); ++i) {
    unsigned const left = m_faces.getArea(m_faces.getFace(2 * i)), right = m_faces.getArea(m_faces.getFace(2 * i + 1));
    // Bits of the right face move up by one, next to those of the left. An edge inside a red area
    // thus gets both red bits.
    m_edges[i].flags = static_cast<std::uint8_t>(left | right << 1);
  }
}

// Open lines split the red area into faces that are blue and not blue by turns. The face to the
// left of a line starts as blue, and the search spreads from there across all the cuts it can
// reach.
void PolygonGraph::cutAlongOpenEdges() {
  struct Crossing {
    int from, to;  // faces
    bool operator<(Crossing const& o) const { return std::tie(from, to) < std::tie(o.from, o.to); }
  };
  std::vector<Crossing> leftToRight, crossings;
  for (int i = 0; i < static_cast<int>(m_edges.size()); ++i) {
    if (!m_edges[i].isOpen()) continue;
    // An open edge without the openEdge bit runs against its stored direction, so its left side
    // belongs to the other half.
    int const half = m_edges[i].flags & Edge::openEdge ? 2 * i : 2 * i + 1;
    Crossing const crossing = {m_faces.getFace(half), m_faces.getFace(PlanarFaces::getOtherHalf(half))};
    // A line that has the same face on both sides, such as one that ends inside it, separates
    // nothing.
    if (crossing.from == crossing.to) continue;
    if (!(m_faces.getArea(crossing.from) & m_faces.getArea(crossing.to) & Edge::redLeft)) continue;
    leftToRight.push_back(crossing);
    // Kept in both directions, so that the search can cross a line from either side.
    crossings.push_back(crossing);
    crossings.push_back({crossing.to, crossing.from});
  }
  std::sort(crossings.begin(), crossings.end());

  enum State : char { UNKNOWN, BLUE, NOT_BLUE };
  std::vector<State> states(m_faces.getNumFaces(), UNKNOWN);
  std::vector<int> reached;
  for (Crossing const& first : leftToRight) {
    // A face that was reached before keeps its state, even if it lies to the left of another line.
    // With crossings from 1 to 2 and from 2 to 3, face 1 is blue, 2 is not and 3 is blue again.
    if (states[first.from] != UNKNOWN) continue;
    states[first.from] = BLUE;
    reached.push_back(first.from);
    while (!reached.empty()) {
      int const face = reached.back();
      reached.pop_back();
      // A face is put on the stack once, when it stops being UNKNOWN, so its area is changed at
      // most once.
      if (states[face] == BLUE) m_faces.changeArea(face, Edge::blueLeft);
      // No face has the number -1, so the search stops at the first crossing that starts from this
      // face.
      for (auto it = std::lower_bound(crossings.begin(), crossings.end(), Crossing{face, -1});
           it != crossings.end() && it->from == face; ++it) {
        if (states[it->to] != UNKNOWN) continue;
        states[it->to] = states[face] == BLUE ? NOT_BLUE : BLUE;
        reached.push_back(it->to);
      }
    }
  }
}

Arr<Arr<Arr<double[2]>>> PolygonGraph::getRegions(IsWanted isWanted) const {
  // There must be two halves for each edge, or the faces don't belong to these edges.
  // classifyEdges has to run after the last change to them.
  A_REQUIRE(m_faces.getNumHalves() == 2 * static_cast<int>(m_edges.size()), {});
  std::vector<bool> wantedFaces(m_faces.getNumFaces());
  for (int face = 0; face < m_faces.getNumFaces(); ++face) {
    unsigned const area = m_faces.getArea(face);
    wantedFaces[face] = isWanted(area & Edge::redLeft, area & Edge::blueLeft);
  }
  return traceRegions(m_vertices.getPoints(), m_edges, m_faces, wantedFaces);
}

int PolygonGraph::extractNextPolygon(Arr<double[2]>* out) {
  // The first call traces all the polygons and then empties the graph, so that later calls go
  // straight to the store. They are handed out from the back, and 0 says that none are left.
  if (!m_edges.empty()) {
    for (auto& region : getRegions([](bool red, bool blue) { return red || blue; }))
      for (auto& polygon : region) m_extracted.append(std::move(polygon));
    m_edges.clear();
    m_faces = {};
  }
  if (m_extracted.empty()) return 0;
  Arr<double[2]> polygon = std::move(m_extracted.back());
  m_extracted.remove(m_extracted.size() - 1);
  // Counted before the swap, which leaves the caller's old points in `polygon`.
  int const count = polygon.size();
  if (out) out->swap(polygon);
  return count;
}

void debugGraph(PolygonGraph* graph) {
  if (!graph) return;
  crs::Map<int, crs::Map<int, unsigned>> neighbours;
  // Entered under both ends, so that each vertex lists all its neighbours. The flags aren't turned
  // round for the far end, so the sides are those of the stored edge.
  for (Edge const& edge : graph->m_edges)
    neighbours[edge.start][edge.end] = neighbours[edge.end][edge.start] = edge.flags;
  constexpr char const* LABELS[] = {"r-", "r+", "b-", "b+"};
  for (auto const& [vertex, edges] : neighbours) {
    UV const pnt = graph->m_vertices[vertex];
    dbgPrintf("Node %d (%g, %g) connected to ", vertex, pnt.u, pnt.v);
    for (auto const& [neighbour, flags] : edges) {
      dbgPrintf("%d (", neighbour);
      // Labels go by bit from the lowest: flags of 5 have bits 0 and 2 and print as r-b-.
      for (int i = 0; i < 4; ++i)
        if (flags >> i & 1) dbgPrintf("%s", LABELS[i]);
      dbgPrintf(") ");
    }
    dbgPrintf("\n");
  }
}
