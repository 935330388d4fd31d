/*
 * Tests points against sets of polygons, sorts loose polygons into regions with holes, and
 * compares closed polygons. Sorting and orienting both rest on the depths of the containment
 * graph: odd ones are outer polygons, even ones holes. A graph that reports failure is used all
 * the same, since polygons without a depth have 0 there and are turned clockwise like holes.
 */
#include "regions/polygons/PolygonalRegion.h"

#include <algorithm>

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/polygons/PolygonContainmentGraph.h"

static char const A_SOURCE[] = "PolygonalRegion";

// A single point counts as closed too, so those who need an area must check the number of points
// as well.
bool isPolygonClosed(Arr<double[2]> const& polygon) {
  return !polygon.empty() && vecDist2d(polygon.front(), polygon.back()) <= DOUBLE_EPS;
}

bool isPntInAnyPolygonalRegion(Arr<Arr<double[2]>> const& polygons, double const pnt[2], bool boundaryCounts,
                               bool skipClosureCheck) {
  bool isInside = false;
  for (int i = 0; i < polygons.size(); ++i) {
    if (!skipClosureCheck && !isPolygonClosed(polygons[i])) {
      if (i == 0) return false;
      continue;
    }
    // The first boundary met settles the answer, whatever the other polygons say.
    if (pntOnPolygon(pnt, polygons[i], DOUBLE_EPS)) return boundaryCounts;
    // Each polygon around the point flips the result: inside an outer polygon and its hole gives
    // false, on an island in that hole true again.
    isInside ^= pntInsidePolygon(pnt, polygons[i]);
  }
  return isInside;
}

bool isPntInPolygonalRegion(Arr<Arr<double[2]>> const& region, double const pnt[2], bool boundaryCounts,
                            bool skipClosureCheck) {
  for (int i = 0; i < region.size(); ++i) {
    bool const isOuter = i == 0;
    if (!skipClosureCheck && !isPolygonClosed(region[i])) {
      if (isOuter) return false;
      continue;
    }
    bool const isOn = pntOnPolygon(pnt, region[i], DOUBLE_EPS);
    // The first polygon must hold the point and no other may. An island within a hole therefore
    // doesn't count here. A point on a boundary that counts must still pass the remaining
    // polygons.
    if (isOn ? !boundaryCounts : pntInsidePolygon(pnt, region[i]) != isOuter) return false;
  }
  return !region.empty();
}

void orientPolygonalRegion(Arr<Arr<double[2]>>& region) {
  PolygonContainmentGraph graph;
  (void)createPolygonContainmentGraph(region, &graph);
  setPolygonOrientations(region, graph);
}

void sortAndOrientPolygonalRegions(Arr<Arr<double[2]>>& polygons, Arr<Arr<Arr<double[2]>>>& regions) {
  Arr<Arr<int>> indices;
  // Turns the polygons in place first, so that the copies have their final sense.
  sortAndOrientPolygonalRegionsIndices(polygons, indices);
  regions.clear();
  for (Arr<int> const& region : indices) {
    Arr<Arr<double[2]>>& copies = regions.extend();
    for (int const i : region) copies.append(polygons[i]);
  }
}

void sortAndOrientPolygonalRegionsIndices(Arr<Arr<double[2]>>& polygons, Arr<Arr<int>>& regions) {
  PolygonContainmentGraph graph;
  (void)createPolygonContainmentGraph(polygons, &graph);
  setPolygonOrientations(polygons, graph);
  regions.clear();
  Arr<bool> isTaken(polygons.size());
  for (auto const& [outer, contained] : graph.m_contained) {
    int const depth = graph.m_depths[outer];
    if (depth % 2 == 0) continue;
    Arr<int>& region = regions.extend();
    isTaken[outer] = true;
    region.append(outer);
    for (int const inner : contained) {
      // Only the next depth belongs to this region. A frame 0 with the hole 1 and an island 2 in
      // it has depths 1, 2 and 3, which gives the regions 0, 1 and 2 alone. Where two equal
      // polygons surround one hole, the first takes it.
      if (graph.m_depths[inner] != depth + 1 || isTaken[inner]) continue;
      isTaken[inner] = true;
      region.append(inner);
    }
  }
  // Polygons that cross can lie inside each other in a ring. They have no depths.
  if (std::find(isTaken.begin(), isTaken.end(), false) != isTaken.end())
    A_WARN(8, "Maximum count exceeded in sortAndOrientPolygonalRegions; breaking out of probable endless loop");
}

bool arePolygonsEquivalentCoincident(Arr<double[2]> const& a, Arr<double[2]> const& b, bool sameDirection, double tol) {
  if (!sameDirection) return A_FAIL(false, 8, "Comparing polygons of opposite directions is not implemented");
  if (a.size() < 4 || b.size() < 4) return A_FAIL(false, 8, "Degenerate polygons!");
  if (a.size() != b.size()) return false;
  // Catches zero, negative values and NaN.
  if (!(tol > 0)) tol = DOUBLE_EPS;
  // The last point repeats the first and is left out, so that the index can wrap around. P Q R S P
  // and R S P Q R match at shift 2.
  int const count = a.size() - 1;
  for (int shift = 0; shift < count; ++shift) {
    int i = 0;
    while (i < count && vecDist2d(a[i], b[(i + shift) % count]) <= tol) ++i;
    if (i == count) return true;
  }
  return false;
}
