#include "VHLR/printing/PolygonUnion.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <tuple>
#include <utility>

#include "VHLR/bsp/GBspTree.h"
#include "VHLR/bsp/PlanarClipping.h"
#include "VHLR/printing/GContextVhlr.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Directions.h"

static char const A_SOURCE[] = "VHLR\\GContextVhlrUtil";

namespace {

constexpr double SAME_CORNER_TOL = 0.001;
constexpr double STRAIGHT_TOL = 0.5;  // corners of the outline that stand out less are left out

// A corner that polygons share, with the edges that leave it.
class GLinkVertexVhlr : public GBspTreeFlatObj {
 public:
  XYZ m_pnt;
  UV m_uv;
  Arr<GLinkVertexVhlr*> m_out;
  bool m_isMarked = false;  // on the path, or on the edge that is being divided

  GLinkVertexVhlr(XYZ const& pnt, UV const& uv) : m_pnt(pnt), m_uv(uv) {
    m_box.addPoint(pnt);
    m_box.addMargin(PAGE_EPS);
  }

  int overlapCell(GBspTreeCell const& cell) const override {
    bool const isApart = getMaxX() < cell.m_min[0] || getMinX() > cell.m_max[0] || getMaxY() < cell.m_min[1] ||
                         getMinY() > cell.m_max[1];
    return isApart ? CELL_MISSED : CELL_REACHED;
  }

  // Of several edges to one vertex, the last.
  bool removeEdgeTo(GLinkVertexVhlr const* target) {
    for (int i = m_out.size() - 1; i >= 0; --i) {
      if (m_out[i] != target) continue;
      m_out.remove(i);
      return true;
    }
    return false;
  }
};
using Vertex = GLinkVertexVhlr;

// The line through two points, by its equation on the page.
struct LineEquation {
  double m_normal[2] = {1, 0};
  double m_offset;

  LineEquation(XYZ const& a, XYZ const& b) {
    double const normal[2] = {b.y - a.y, a.x - b.x};
    double const length = guardedSqrt(vecDot2d(normal, normal));
    if (length < DOUBLE_EPS) {
      A_WARN(8, "Invalid segment.");
    } else {
      vecScale2d(normal, 1 / length, m_normal);
    }
    m_offset = -vecDot2d(m_normal, a);
  }
  double getDistance(XYZ const& p) const { return std::abs(vecDot2d(m_normal, p) + m_offset); }
};

class GLinkEdgeVhlr : public GBspTreeFlatObj {
 public:
  Vertex *const m_a, *const m_b;
  int const m_axis;

  GLinkEdgeVhlr(Vertex* a, Vertex* b)
      : m_a(a),
        m_b(b),
        m_axis(std::abs(a->m_pnt.x - b->m_pnt.x) >= std::abs(b->m_pnt.y - a->m_pnt.y) ? 0 : 1),
        m_line(a->m_pnt, b->m_pnt) {
    m_box.addPoint(a->m_pnt);
    m_box.addPoint(b->m_pnt);
  }

  int overlapCell(GBspTreeCell const& cell) const override { return segmentReachesCell(cell, m_a->m_pnt, m_b->m_pnt); }

  bool passesThrough(XYZ const& p) const {
    return p[m_axis] > m_box.m_min[m_axis] + PAGE_EPS && p[m_axis] < m_box.m_max[m_axis] - PAGE_EPS &&
           m_line.getDistance(p) < PAGE_EPS;
  }

 private:
  LineEquation const m_line;
};

class GFindVertexProcessor : public GBspTreeProcessor {
 public:
  Vertex* m_best = nullptr;
  double m_bestDistance = UNSET_DOUBLE;

  explicit GFindVertexProcessor(XYZ const& pnt) : m_pnt(pnt) {}

  bool processObject(GBspTreeObj* obj, GBspTreeCell const&) override {
    Vertex* const vertex = static_cast<Vertex*>(obj);
    double const distance = vecDist2d(vertex->m_pnt, m_pnt);
    if (m_best && distance >= m_bestDistance) return false;
    m_best = vertex;
    m_bestDistance = distance;
    return distance == 0;
  }

 private:
  XYZ const& m_pnt;
};

// Marks what it collects.
class GFindVertexForEdgeProcessor : public GBspTreeProcessor {
 public:
  GFindVertexForEdgeProcessor(GLinkEdgeVhlr const& edge, Arr<Vertex*>& found) : m_edge(edge), m_found(found) {}

  bool processObject(GBspTreeObj* obj, GBspTreeCell const&) override {
    Vertex* const vertex = static_cast<Vertex*>(obj);
    if (vertex->m_isMarked || !m_edge.passesThrough(vertex->m_pnt)) return false;
    vertex->m_isMarked = true;
    m_found.append(vertex);
    return false;
  }

 private:
  GLinkEdgeVhlr const& m_edge;
  Arr<Vertex*>& m_found;
};

// The outlines of polygons that lie side by side: every polygon gives its edges, an edge and its opposite cancel, and
// what remains is walked round.
class PolygonUnion {
 public:
  PolygonUnion(OwnerArr<GStorePolygonVhlr> const& polygons, bool hasUVs)
      : m_hasUVs(hasUVs),
        m_tree(getBox(polygons), /*maxDepth=*/16, /*objectsPerLeaf=*/4, /*minCellSize=*/0.5f, /*epsilon=*/1) {
    m_rings.reserve(polygons.size());
    for (int i = polygons.size() - 1; i >= 0; --i) collectEdges(*polygons[i]);
    divideEdges();
    linkEdges();
  }

  void traceContours() {
    Arr<Vertex*> starts;
    for (int i = 0; i < m_vertices.size(); ++i)
      if (!m_vertices[i]->m_out.empty()) starts.append(m_vertices[i]);
    // Among equal heights the left end first: the walk along the edge below then drops the corners on it.
    std::stable_sort(starts.begin(), starts.end(), [](Vertex const* a, Vertex const* b) {
      return std::tie(a->m_pnt.y, a->m_pnt.x) < std::tie(b->m_pnt.y, b->m_pnt.x);
    });
    for (Vertex* start : starts)
      while (!start->m_out.empty()) traceContour(start);
  }

  // Closed rings: the last point is the first one again.
  Arr<int> m_counts;
  Arr<double[3]> m_points;
  Arr<double[2]> m_uvs;

 private:
  using Edge = std::pair<Vertex*, Vertex*>;
  // A polygon after those before it in the list.
  struct Ring {
    Outline m_box;
    int m_edgesEnd;
  };

  static Outline getBox(OwnerArr<GStorePolygonVhlr> const& polygons) {
    Outline box;
    for (int i = 0; i < polygons.size(); ++i)
      for (double const(&point)[3] : polygons[i]->m_points) box.addPoint(point);
    return box;
  }

  Vertex* findOrAddVertex(XYZ const& pnt, UV const& uv, GBspTreeBranch const& branch) {
    Vertex*& recent = m_recent[(std::hash<double>()(pnt.x) ^ 3 * std::hash<double>()(pnt.y)) % NUM_RECENT];
    if (recent && recent->m_pnt.x == pnt.x && recent->m_pnt.y == pnt.y) return recent;
    Vertex const candidate(pnt, uv);
    GFindVertexProcessor processor(pnt);
    GBspTree::visit(processor, candidate, branch);
    if (processor.m_bestDistance == 0) recent = processor.m_best;
    if (processor.m_bestDistance < SAME_CORNER_TOL) return processor.m_best;
    Vertex* const vertex = new Vertex(candidate);
    m_vertices.append(vertex);
    vertex->m_out.reserve(4);
    m_tree.insert(vertex, branch);
    return recent = vertex;
  }

  void collectEdges(GStorePolygonVhlr const& polygon) {
    Outline box;
    for (double const(&point)[3] : polygon.m_points) box.addPoint(point);
    box.addMargin(PAGE_EPS);
    GBspTreeBranch const& branch = m_cursor.moveTo(box);

    int const n = polygon.m_points.size(), firstEdge = m_edges.size();
    m_corners.resize(n);
    for (int i = n - 1; i >= 0; --i)
      m_corners[i] = findOrAddVertex(polygon.m_points[i], m_hasUVs ? UV(polygon.m_uvs[i]) : UV(), branch);
    for (int i = 0; i < n; ++i) {
      Vertex *const a = m_corners[i], *const b = m_corners[i + 1 == n ? 0 : i + 1];
      if (a != b) m_edges.append({a, b});
    }
    if (m_edges.size() - firstEdge <= 2) m_edges.resize(firstEdge);
    m_rings.append({box, m_edges.size()});
  }

  // Where corners of other polygons lie on them.
  void divideEdges() {
    Arr<Edge> divided;
    divided.reserve(m_edges.size());
    int i = 0;
    for (Ring const& ring : m_rings) {
      GBspTreeBranch const& branch = m_cursor.moveTo(ring.m_box);
      int const first = divided.size();
      for (; i < ring.m_edgesEnd; ++i) divideEdge(m_edges[i], branch, divided);
      for (int k = first; k < divided.size(); ++k) divided[k].first->m_isMarked = divided[k].second->m_isMarked = false;
    }
    m_edges.swap(divided);
  }

  // Leaves marks on the corners: no other edge of the polygon is divided there.
  void divideEdge(Edge const& ends, GBspTreeBranch const& branch, Arr<Edge>& divided) {
    auto const [a, b] = ends;
    a->m_isMarked = b->m_isMarked = true;
    GLinkEdgeVhlr const edge(a, b);
    m_found.clear();
    GFindVertexForEdgeProcessor processor(edge, m_found);
    GBspTree::visit(processor, edge, branch);
    if (m_found.size() > 1) {
      int const axis = edge.m_axis;
      double const sense = b->m_pnt[axis] > a->m_pnt[axis] ? 1 : -1;
      std::stable_sort(m_found.begin(), m_found.end(), [axis, sense](Vertex const* u, Vertex const* v) {
        return sense * u->m_pnt[axis] < sense * v->m_pnt[axis];
      });
    }
    Vertex* from = a;
    for (Vertex* vertex : m_found) divided.append({std::exchange(from, vertex), vertex});
    divided.append({from, b});
  }

  void linkEdges() {
    for (auto const& [a, b] : m_edges) {
      if (a == b) {
        A_WARN(8, "Very strange edge.");
      } else if (!b->removeEdgeTo(a)) {
        a->m_out.append(b);
      }
    }
  }

  // Downwards or level if possible, else the flattest way to the right.
  static Vertex* getFirstStep(Vertex const* start) {
    Vertex* best = nullptr;
    double bestSlope = 0;
    for (Vertex* target : start->m_out) {
      XYZ const way = target->m_pnt - start->m_pnt;
      if (way.y < DOUBLE_EPS) return target;
      double const slope = way.x / way.y;
      if (best && slope <= bestSlope) continue;
      best = target;
      bestSlope = slope;
    }
    return best;
  }

  static Vertex* getNextStep(Vertex const* previous, Vertex const* current) {
    Arr<Vertex*> const& out = current->m_out;
    if (out.size() == 2) return out[0] != previous ? out[0] : out[1] != previous ? out[1] : nullptr;
    Vertex* best = nullptr;
    double bestAngle = 0;
    for (Vertex* target : out) {
      if (target == previous) continue;
      double const angle = vecAngle(previous->m_pnt - current->m_pnt, target->m_pnt - current->m_pnt);
      if (best && angle <= bestAngle) continue;
      best = target;
      bestAngle = angle;
    }
    return best;
  }

  // Every ring that the path closes on its way is taken out of it. The start isn't marked: the walk ends there.
  void traceContour(Vertex* start) {
    m_path.clear();
    m_path.append(start);
    Vertex *previous = start, *current = getFirstStep(start);
    do {
      m_path.append(current);
      current->m_isMarked = true;
      Vertex* const next = getNextStep(previous, current);
      if (next && !next->m_isMarked) {
        previous = std::exchange(current, next);
        continue;
      }
      int const from = next ? findOnPath(next) : findLastFork();
      if (next) appendRing(from);
      Vertex* const resumed = m_path[from];
      removePathFrom(from);
      if (from == 0) return;  // a dead end
      previous = m_path[from - 1];
      current = resumed;
    } while (current != start);
    if (m_path.size() >= 3) appendRing(0);
    removePathFrom(0);
  }

  int findOnPath(Vertex const* vertex) const {
    int i = m_path.size() - 1;
    while (m_path[i] != vertex) --i;
    return i;
  }
  int findLastFork() const {
    int i = m_path.size() - 1;
    while (i > 0 && m_path[i]->m_out.size() < 2) --i;
    return i;
  }

  // With its edges, and the one that closes it.
  void removePathFrom(int from) {
    for (int i = from; i < m_path.size(); ++i) {
      m_path[i]->m_isMarked = false;
      m_path[i]->removeEdgeTo(m_path[i + 1 == m_path.size() ? from : i + 1]);
    }
    m_path.resize(from);
  }

  // Without the corners that hardly stand out.
  void appendRing(int from) {
    if (m_path.size() - from < 3) return;
    Arr<Vertex const*> ring;
    ring.append(m_path[from]);
    ring.append(m_path[from + 1]);
    LineEquation line(ring[0]->m_pnt, ring[1]->m_pnt);
    for (int i = from + 2; i < m_path.size(); ++i) {
      Vertex const* const vertex = m_path[i];
      if (line.getDistance(vertex->m_pnt) < STRAIGHT_TOL) {
        ring.back() = vertex;
      } else {
        line = LineEquation(ring.back()->m_pnt, vertex->m_pnt);
        ring.append(vertex);
      }
    }
    if (ring.size() < 3) return;
    ring.append(ring[0]);
    m_counts.append(ring.size());
    for (Vertex const* vertex : ring) {
      m_points.append(vertex->m_pnt);
      if (m_hasUVs) m_uvs.append(vertex->m_uv);
    }
  }

  bool const m_hasUVs;
  GBspTree m_tree;
  GBspTreeCursor m_cursor{m_tree};
  OwnerArr<Vertex> m_vertices;
  // By a hash of their place. Most corners have just been met in a neighbour, and need no walk through the tree.
  static constexpr int NUM_RECENT = 1024;
  Vertex* m_recent[NUM_RECENT] = {};
  Arr<Ring> m_rings;
  Arr<Edge> m_edges;
  Arr<Vertex*> m_corners, m_found;  // of the polygon, and on the edge, at hand
  Arr<Vertex*> m_path;
};

}

void drawFaceAsUnion(GFaceStorageVhlr& face, GContextVhlr& context) {
  context.preDrawPolygons();
  for (auto& [color, polygons] : face.m_colors) {
    if (polygons.empty()) continue;
    PolygonUnion united(polygons, face.m_allHaveUVs);
    united.traceContours();
    context.drawRegionOwner(polygons[0]->m_attr.get(), color, united.m_counts, united.m_points, united.m_uvs);
    polygons.clear();
  }
  context.postDrawPolygons();
}
