/*
 * Finds the faces of a planar graph and the areas each belongs to. An edge is taken as two halves
 * that run opposite ways; each half is linked to the one that follows it around the face on its
 * left, and following the links numbers the faces. This is done for each connected set of edges by
 * itself, with areas known only relative to each other. Placing the sets from right to left then
 * settles the areas and joins surrounding faces. Edges must meet at their ends only.
 */
#include "regions/polygons/PlanarFaces.h"

#include <algorithm>
#include <numeric>
#include <optional>

#include "Triangulation/delaunay/ExactPredicates.h"
#include "regions/polygons/SegmentTree.h"

class PlanarFacesBuilder {
 public:
  PlanarFacesBuilder(Arr<double[2]> const& points, std::vector<PolygonGraphEdgeData> const& edges, double clearance,
                     PlanarFaces& faces)
      : m_points(points),
        m_edges(edges),
        m_clearance(clearance),
        m_next(faces.m_next),
        m_faces(faces.m_faces),
        m_areas(faces.m_areas) {}

  void build() {
    linkHalves();
    m_faces.assign(m_next.size(), -1);
    for (int half = 0; half < static_cast<int>(m_next.size()); ++half)
      if (m_faces[half] < 0) m_components.push_back(followComponent(half));
    nestComponents();
  }

 private:
  // Edges that hang together.
  struct Component {
    int firstFace, endFace;
    int rightmost;  // the half that leaves its rightmost vertex with the surrounding face to its left
  };

  // Halves 2e and 2e + 1 belong to edge e, so half ^ 1 is the same edge the other way: 6 and 7 are
  // those of edge 3.
  int getStart(int half) const { return getEnd(half ^ 1); }
  int getEnd(int half) const { return m_edges[half / 2].getEnd(half % 2); }
  UV getPoint(int vertex) const { return m_points[vertex]; }

  // Counter-clockwise around their start, beginning next to straight up.
  bool isBefore(int half, int other) const {
    UV const centre = getPoint(getStart(half)), a = getPoint(getEnd(half)), b = getPoint(getEnd(other));
    bool const isLeft = a < centre;
    // The turn from a to b gives an order only within half a circle, so the side of the centre
    // decides first.
    return isLeft != (b < centre) ? isLeft : orientation(centre, a, b) > 0;
  }

  void linkHalves() {
    int const count = 2 * static_cast<int>(m_edges.size());
    std::vector<int> ends(m_points.size() + 1), halves(count);
    for (int half = 0; half < count; ++half) ++ends[getStart(half)];
    std::partial_sum(ends.begin(), ends.end(), ends.begin());
    for (int half = count; half-- > 0;) halves[--ends[getStart(half)]] = half;  // now they are the first places

    m_next.resize(count);
    for (int vertex = 0; vertex < m_points.size(); ++vertex) {
      auto const first = halves.begin() + ends[vertex], last = halves.begin() + ends[vertex + 1];
      if (first == last) continue;
      std::sort(first, last, [this](int a, int b) { return isBefore(a, b); });
      int before = *(last - 1);
      // The twin of a half arrives where the half leaves, and goes on with the next one clockwise,
      // which keeps its face on the left. With a, b, c counter-clockwise, arriving along b leads
      // out by a, and along a by c. At a dead end it turns back.
      for (auto half = first; half != last; before = *half++) m_next[*half ^ 1] = before;
    }
  }

  // Areas are first seen from the face where the search begins.
  Component followComponent(int firstHalf) {
    Component component = {static_cast<int>(m_areas.size()), 0, firstHalf};
    std::vector<int> open = {firstHalf};
    while (!open.empty()) {
      int const first = open.back();
      open.pop_back();
      if (m_faces[first] >= 0) continue;
      int const neighbour = m_faces[first ^ 1], face = static_cast<int>(m_areas.size());
      // Crossing an edge flips the bits it bounds. Only the first half finds no face on the other
      // side: the rest are pushed once their twin has one.
      m_areas.push_back(neighbour < 0 ? 0 : m_areas[neighbour] ^ m_edges[first / 2].getBounded());
      for (int half = first; m_faces[half] < 0; half = m_next[half]) {
        m_faces[half] = face;
        if (m_faces[half ^ 1] < 0) open.push_back(half ^ 1);
        if (isFartherRight(half, component.rightmost)) component.rightmost = half;
      }
    }
    component.endFace = static_cast<int>(m_areas.size());
    return component;
  }

  bool isFartherRight(int half, int other) const {
    int const start = getStart(half), otherStart = getStart(other);
    // From the rightmost vertex all edges lead left, so the last one in order has the open side to
    // its left.
    return start == otherStart ? isBefore(other, half) : getPoint(otherStart) < getPoint(start);
  }

  // From right to left: what surrounds a component has been placed before it.
  void nestComponents() {
    std::sort(m_components.begin(), m_components.end(), [this](Component const& a, Component const& b) {
      return getPoint(getStart(b.rightmost)) < getPoint(getStart(a.rightmost));
    });
    std::vector<int> sameFace(m_areas.size());
    std::iota(sameFace.begin(), sameFace.end(), 0);
    int outside = -1;
    for (Component const& component : m_components) {
      int const face = m_faces[component.rightmost];
      int const half = outside < 0 ? -1 : findHalfToTheRight(getPointBeside(getStart(component.rightmost)));
      int const surrounding = half < 0 ? outside : sameFace[m_faces[half]];
      // One XOR for all faces keeps the differences between them. If the surrounding face has 1
      // here but lies in an area 2, the difference is 3: 1 becomes 2, and 0 becomes 3.
      unsigned const difference = m_areas[face] ^ (surrounding < 0 ? 0 : m_areas[surrounding]);
      for (int i = component.firstFace; i < component.endFace; ++i) m_areas[i] ^= difference;
      if (outside < 0) outside = face;
      // The surrounding face was itself looked up in sameFace, so there are no chains and one
      // lookup suffices at the end.
      if (surrounding >= 0) sameFace[face] = surrounding;
    }
    for (int& face : m_faces) face = sameFace[face];
  }

  // To the upper right of a component's rightmost vertex, in the surrounding face. Corners often lie at one height; from
  // here a ray to the right passes by them.
  UV getPointBeside(int vertex) const { return getPoint(vertex) + UV(m_clearance / 4, m_clearance / 4); }

  // The first one that a ray from the point meets. -1: none.
  int findHalfToTheRight(UV const& pnt) {
    if (!m_tree) m_tree.emplace(getSegments(), 0);
    Segment2d ray = {pnt, UV(getPoint(getStart(m_components.front().rightmost)).u, pnt.v)};
    int closest = -1;
    m_tree->search(ray, [&](int edge) {
      int const half = 2 * edge + (m_points[m_edges[edge].end][1] < m_points[m_edges[edge].start][1]);  // runs upward
      UV const low = getPoint(getStart(half)), high = getPoint(getEnd(half));
      // The lower end counts and the upper one doesn't, so a ray through a vertex between two
      // rising edges meets just one, and level edges drop out. The point must lie strictly to the
      // left.
      if (low.v > pnt.v || high.v <= pnt.v || orientation(low, high, pnt) <= 0) return;
      if (closest >= 0 && !isLeftOf(half, closest)) return;
      closest = half;
      // Whatever is closer crosses the ray before the right end of this edge.
      ray.end.u = std::max(low.u, high.u);
    });
    return closest;
  }

  // Two halves that run upward and have some height in common.
  bool isLeftOf(int half, int other) const {
    UV const low = getPoint(getStart(half)), high = getPoint(getEnd(half));
    UV const otherLow = getPoint(getStart(other)), otherHigh = getPoint(getEnd(other));
    if (low == otherLow) return orientation(low, high, otherHigh) < 0;
    // The higher of the two lower ends is within the height of the other half, so its side
    // decides, without computing a crossing. For (0,0)-(0,2) and (1,1)-(1,3), the point (1,1) is
    // right of the first, which is therefore the left one.
    return low.v < otherLow.v ? orientation(low, high, otherLow) < 0 : orientation(otherLow, otherHigh, low) > 0;
  }

  std::vector<Segment2d> getSegments() const {
    std::vector<Segment2d> segments;
    segments.reserve(m_edges.size());
    for (PolygonGraphEdgeData const& edge : m_edges) segments.push_back({getPoint(edge.start), getPoint(edge.end)});
    return segments;
  }

  Arr<double[2]> const& m_points;
  std::vector<PolygonGraphEdgeData> const& m_edges;
  double m_clearance;
  std::vector<int>&m_next, &m_faces;
  std::vector<unsigned>& m_areas;
  std::vector<Component> m_components;
  std::optional<SegmentTree> m_tree;
};

PlanarFaces::PlanarFaces(Arr<double[2]> const& points, std::vector<PolygonGraphEdgeData> const& edges,
                         double clearance) {
  PlanarFacesBuilder(points, edges, clearance, *this).build();
}
