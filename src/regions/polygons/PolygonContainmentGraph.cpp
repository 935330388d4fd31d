/*
 * Finds which polygons lie inside which by comparing bounding boxes and then single points, and
 * derives nesting depths and senses from that. createPolygonContainmentGraph() first lets the
 * search fill the sets of contained polygons, which must be complete before the depths are counted
 * from them. setPolygonOrientations() reads the depths alone and matches them to polygons by
 * index, so the array must keep its order in between.
 */
#include "regions/polygons/PolygonContainmentGraph.h"

#include <algorithm>
#include <numeric>
#include <vector>

#include "basalt/Geometry.h"
#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "regions/polygons/PolygonalRegion.h"

static char const A_SOURCE[] = "PolygonalRegion";

namespace {

using Polygon = Arr<double[2]>;

double const* findCornerOff(Polygon const& polygon, Polygon const& other, double tol) {
  // By reference, so that the pointer returned leads into the polygon and not to a copy.
  for (double const(&corner)[2] : polygon)
    if (!pntOnPolygon(corner, other, tol)) return corner;
  return nullptr;
}

bool isClosedArea(Polygon const& polygon) { return polygon.size() >= 3 && isPolygonClosed(polygon); }

// As polygons don't cross, one corner of b off the boundary of a decides. When all of b's corners
// lie on a, a corner of a inside b shows that b is the larger one; of two equal polygons neither
// contains the other. Otherwise b may still fill a notch: with a U-shaped a and a square between
// its arms, the square's corners all lie on a, and only a point from its interior tells that it is
// outside.
bool doesPolygonAContainPolygonB(Polygon const& a, Polygon const& b, bool isBClosed, double tol) {
  if (double const* const corner = findCornerOff(b, a, tol)) return pntInsidePolygon(corner, a);
  if (!isBClosed) return A_FAIL(false, 8, "An unhandled case is encountered in doesPolygonAContainPolygonB");
  double const* const corner = findCornerOff(a, b, tol);
  if (!corner || pntInsidePolygon(corner, b)) return false;
  double inner[2];
  return !findPointInPoly(b, inner) && pntInsidePolygon(inner, a);
}

class ContainmentSearch {
 public:
  ContainmentSearch(Arr<Polygon> const& polygons, crs::Map<int, crs::Set<int>>& contained)
      : m_polygons(polygons), m_contained(contained), m_boxes(polygons.size()) {
    for (int i = 0; i < polygons.size(); ++i) {
      // Makes an empty entry, so that polygons with nothing inside are listed too.
      m_contained[i];
      for (double const(&corner)[2] : polygons[i]) m_boxes[i].addPoint(corner);
    }
  }

  // Goes through the boxes along an axis and compares those that lie side by side.
  void run() {
    Outline2d all;
    for (Outline2d const& box : m_boxes) {
      all.addPoint(box.m_min);
      all.addPoint(box.m_max);
    }
    // The axis along which the boxes spread further: an extent of 100 by 10 gives 0.
    int const axis = all.m_max[0] - all.m_min[0] < all.m_max[1] - all.m_min[1];
    std::vector<int> order(m_boxes.size()), current;
    std::iota(order.begin(), order.end(), 0);
    std::sort(order.begin(), order.end(),
              [&](int i, int j) { return m_boxes[i].m_min[axis] < m_boxes[j].m_min[axis]; });
    for (int const i : order) {
      // Boxes come in the order of their lower ends, so one that ends before this one begins can't
      // reach a later one either.
      std::erase_if(current, [&](int j) { return m_boxes[j].m_max[axis] < m_boxes[i].m_min[axis] - m_tol; });
      for (int const j : current) compare(std::min(i, j), std::max(i, j));
      current.push_back(i);
    }
  }

 private:
  void compare(int i, int j) {
    if (contains(i, j)) {
      m_contained[i].insert(j);
    } else if (contains(j, i)) {
      m_contained[j].insert(i);
    }
  }

  bool contains(int a, int b) const {
    return m_boxes[a].containsOtherOutline(m_boxes[b], m_tol) && isClosedArea(m_polygons[a]) &&
           doesPolygonAContainPolygonB(m_polygons[a], m_polygons[b], isClosedArea(m_polygons[b]), m_tol);
  }

  Arr<Polygon> const& m_polygons;
  crs::Map<int, crs::Set<int>>& m_contained;
  std::vector<Outline2d> m_boxes;
  double m_tol = TessEpsCntrl().getVertexEps();
};

// From the outside inward: a polygon's turn comes when all around it have their depths.
bool computeDepths(PolygonContainmentGraph& graph) {
  std::vector<int> numAround(graph.m_depths.size()), next;
  for (auto const& [polygon, contained] : graph.m_contained)
    for (int const inner : contained) ++numAround[inner];
  for (int i = 0; i < graph.m_depths.size(); ++i)
    if (numAround[i] == 0) next.push_back(i);
  for (std::size_t i = 0; i < next.size(); ++i) {
    // So far the entry held the greatest depth around this polygon. If 0 holds 1 and 2, and 1
    // holds 2, the depths become 1, 2 and 3.
    int const depth = ++graph.m_depths[next[i]];
    for (int const inner : graph.m_contained[next[i]]) {
      graph.m_depths[inner] = std::max(graph.m_depths[inner], depth);
      if (--numAround[inner] == 0) next.push_back(inner);
    }
  }
  if (next.size() == numAround.size()) return true;
  A_WARN(8, "Error - invalid PolygonContainmentGraph - Current depth is greater than the number of nodes");
  // Polygons in a circle never get their turn, nor do those inside them, but one further out may
  // have given them a depth already.
  for (int i = 0; i < graph.m_depths.size(); ++i)
    if (numAround[i] > 0) graph.m_depths[i] = 0;
  return false;
}

}

Err createPolygonContainmentGraph(Arr<Arr<double[2]>> const& polygons, PolygonContainmentGraph* graph) {
  A_REQUIRE(graph, ERR_BAD_ARGUMENTS);
  *graph = {};
  graph->m_depths.resize(polygons.size());
  ContainmentSearch(polygons, graph->m_contained).run();
  if (computeDepths(*graph)) return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 8, "Error while computing depths in createPolygonContainmentGraph");
}

void setPolygonOrientations(Arr<Arr<double[2]>>& polygons, PolygonContainmentGraph const& graph) {
  for (int i = 0; i < std::min(polygons.size(), graph.m_depths.size()); ++i) {
    bool const shouldBeClockwise = graph.m_depths[i] % 2 == 0;
    if (isPolygonClockwise(polygons[i]) != shouldBeClockwise) std::reverse(polygons[i].begin(), polygons[i].end());
  }
}
