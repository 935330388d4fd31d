/*
 * Tests how auto-creasing divides a polygonal region with heights into sub-regions, first on small
 * squares with known answers, then on random polygons. Results are normalized before they are
 * compared, so neither the start of a loop nor the order of the sub-regions counts. For the random
 * cases a region is triangulated, some inner edges become segments, and the sub-regions must cover
 * the outline exactly once. Flat regions are compared with pieces joined from the triangles,
 * folded ones are checked for planarity.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <set>

#include "Triangulation/RandomPolygons.h"
#include "Triangulation/TriangulationChecks.h"
#include "Triangulation/creasing/AutoCreasingVersion.h"
#include "Triangulation/creasing/ComputeAutoCreasing.h"
#include "Triangulation/delaunay/DelaunayTriangulation.h"
#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/DisjointIntSets.h"
#include "regions/polygons/PolygonalRegion.h"

namespace {

using Loop = std::vector<int>;
using Loops = std::vector<Loop>;
using Segments = std::vector<std::pair<int, int>>;

struct Region {
  Arr<double[2]> uvs;
  Arr<double> heights;
  Arr<Arr<int>> contours;
  Arr<int[2]> segments;

  Region() = default;
  // Splits each point into its uv and its height; loops and pairs refer to points by their index
  // from 0.
  Region(std::vector<XYZ> const& points, Loops const& loops, Segments const& pairs = {}) {
    for (XYZ const& point : points) {
      uvs.append(point);
      heights.append(point.z);
    }
    for (Loop const& loop : loops) {
      Arr<int>& contour = contours.extend();
      for (int const id : loop) contour.append(id);
    }
    for (auto const& [start, end] : pairs) addSegment(start, end);
  }
  void addSegment(int start, int end) {
    int const ends[2] = {start, end};
    segments.append(ends);
  }
};

// The loops begin at their lowest point, the sub-regions are sorted.
std::vector<Loops> normalize(Arr<Arr<Arr<int>>> const& subRegions) {
  std::vector<Loops> regions;
  for (Arr<Arr<int>> const& given : subRegions) {
    Loops& loops = regions.emplace_back();
    for (Arr<int> const& ids : given) {
      Loop& loop = loops.emplace_back(ids.begin(), ids.end());
      // Rotation keeps the direction: 2, 0, 1 becomes 0, 1, 2, while 0, 2, 1 stays different from
      // it. Loops within a sub-region aren't sorted, so expected values must name them in the
      // order of the result.
      std::rotate(loop.begin(), std::min_element(loop.begin(), loop.end()), loop.end());
    }
  }
  std::sort(regions.begin(), regions.end());
  return regions;
}

struct Creased {
  Err err;
  std::vector<Loops> regions;
  Segments innerSegments;  // from the lower point to the higher one, sorted

  // The computation runs right here, so a test only has to look at the fields afterwards. The
  // error code must be checked first, as the other fields are filled after a failure too.
  Creased(Region& region, bool mergeFixedQuads = false, ACDiagonalSwapCriteria criteria = ACDiagonalSwapNone,
          AutoCreasingVersion const& version = AutoCreasingVersion()) {
    Arr<Arr<Arr<int>>> subRegions;
    Arr<int[2]> inner;
    err = computeAutoCreasing(region.uvs, region.heights, region.contours, region.segments, subRegions, inner,
                              mergeFixedQuads, criteria, /*useExactArithmetic=*/false, &version);
    regions = normalize(subRegions);
    // std::minmax returns references to the two ends; push_back copies them into a pair of values
    // at once.
    for (int const(&ends)[2] : inner) innerSegments.push_back(std::minmax(ends[0], ends[1]));
    std::sort(innerSegments.begin(), innerSegments.end());
  }
};

std::vector<XYZ> makeSquare(double h0, double h1, double h2, double h3) {
  return {{0, 0, h0}, {1, 0, h1}, {1, 1, h2}, {0, 1, h3}};
}

// The added points follow the given ones, so behind a square they are numbered from 4.
std::vector<XYZ> addPoints(std::vector<XYZ> points, std::vector<XYZ> const& more) {
  points.insert(points.end(), more.begin(), more.end());
  return points;
}

TEST(AutoCreasing, DividesSquare) {
  // In the roof only corner 3 is raised, so the square isn't planar. Diagonal 0-2 is the shorter
  // one with a length of sqrt(2) against sqrt(11), while 1-3 is the higher one with 1.5 against 0
  // in its middle.
  std::vector<XYZ> const flat = makeSquare(0, 0, 0, 0), roof = makeSquare(0, 0, 0, 3);
  Loop const all = {0, 1, 2, 3};
  std::vector<Loops> const across0 = {{{0, 1, 2}}, {{0, 2, 3}}}, across1 = {{{0, 1, 3}}, {{1, 2, 3}}};
  // A square with heights 0, 0, 1, 1 lies in one plane and stays whole. In the dart, corner 2 is
  // reflex and diagonal 1-3 runs outside, which leaves 0-2. A hole may be given before the outer
  // loop but comes after it in the result. Segments that don't cut the region through leave it
  // whole and come back as inner segments.
  struct {
    Region region;
    std::vector<Loops> expected;
    Segments innerSegments = {};
    bool mergeFixedQuads = false;
    ACDiagonalSwapCriteria criteria = ACDiagonalSwapNone;
  } cases[] = {
      {{flat, {all}}, {{all}}},
      {{{{0, 0, 0}, {2e-5, 0, 0}, {2e-5, 2e-5, 0}, {0, 2e-5, 0}}, {all}}, {{all}}},
      {{makeSquare(0, 0, 1, 1), {all}}, {{all}}},
      {{roof, {all}}, across0, {}, false, ACDiagonalSwapShorter},
      {{roof, {all}}, across1, {}, false, ACDiagonalSwapHigher},
      {{roof, {all}}, {{all}}, {}, true},
      // A dart stays folded, whoever asks.
      {{{{0, 0, 0}, {4, 0, 0}, {1, 1, 0}, {0, 4, 1}}, {all}}, across0, {}, true, ACDiagonalSwapHigher},
      {{addPoints(flat, {{.2, .2, 0}, {.2, .8, 0}, {.8, .8, 0}, {.8, .2, 0}}), {{4, 5, 6, 7}, all}},
       {{all, {4, 5, 6, 7}}}},
      {{addPoints(flat, {{.4, .5, 0}}), {all}, {{4, 0}}}, {{all}}, {{0, 4}}},
      {{addPoints(flat, {{.4, .5, 0}, {.6, .5, 0}}), {all}, {{4, 5}}}, {{all}}, {{4, 5}}},
      {{flat, {all}, {{3, 1}}}, across1},
  };
  for (auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    Creased const result(test.region, test.mergeFixedQuads, test.criteria);
    EXPECT_EQ(result.err, ERR_SUCCESS);
    EXPECT_EQ(result.regions, test.expected);
    EXPECT_EQ(result.innerSegments, test.innerSegments);
  }
}

TEST(AutoCreasing, RefusesBadInput) {
  std::vector<XYZ> const flat = makeSquare(0, 0, 0, 0);
  Loop const all = {0, 1, 2, 3};
  struct {
    Region region;
    // With null, only the error code is checked.
    char const* report;
  } cases[] = {
      {{{{0, 0, 0}, {1, 0, 0}}, {{0, 1}}}, "Invalid input for auto-creasing"},
      {{flat, {all}, {{0, -1}}}, "Invalid segment start/end point index"},
      {{flat, {{0, 1, 2, 4}}}, nullptr},
      {{flat, {}}, nullptr},
      {{addPoints(flat, {{2, 2, 0}}), {all}}, nullptr},
      {{addPoints(flat, {{.5, 0, 0}}), {all}}, nullptr},
      // A side runs through a corner of a hole.
      {{addPoints(flat, {{.5, 0, 0}, {.4, .5, 0}, {.6, .5, 0}}), {all, {4, 5, 6}}}, "An internal edge does not have"},
  };
  for (auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    // The capture has to exist before the computation starts, or its reports can't be counted.
    DbgReportCapture reports;
    EXPECT_EQ(Creased(test.region, false, ACDiagonalSwapShorter, AutoCreasingVersion(0)).err, ERR_FAILURE);
    if (test.report) EXPECT_EQ(reports.count(test.report), 1);
  }
}

TEST(AutoCreasing, KeepsRegionsLeftOfSegments) {
  std::vector<XYZ> const points =
      addPoints(makeSquare(0, 0, 0, 0), {{.2, .2, 0}, {.8, .2, 0}, {.5, .8, 0}, {.5, .4, 0}});
  Loop const all = {0, 1, 2, 3}, triangle = {4, 5, 6};
  // Points 4, 5, 6 turn counter-clockwise, so the triangle lies to the left of the first segments
  // and to the right of the reversed ones. With segment regions only, the reversed ones therefore
  // give nothing.
  Segments const around = {{4, 5}, {5, 6}, {6, 4}}, back = {{5, 4}, {6, 5}, {4, 6}};
  struct {
    Segments segments;
    bool segmentRegionsOnly;
    std::vector<Loops> expected;
  } const cases[] = {
      {around, false, {{all, {4, 6, 5}}, {triangle}}},
      {around, true, {{triangle}}},
      {back, true, {}},
      {{{4, 5}, {5, 6}, {6, 4}, {4, 7}, {7, 5}}, true, {{triangle}}},  // two regions that touch
      {{{4, 5}, {5, 6}, {6, 4}, {4, 7}, {5, 7}, {7, 6}}, true, {{triangle}}},
      {{{4, 5}, {6, 5}, {6, 4}}, true, {}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Region region(points, {all}, test.segments);
    Arr<Arr<Arr<int>>> subRegions;
    EXPECT_EQ(computeAutoCreasingForFaceRegionCreation(region.uvs, region.contours, region.segments, subRegions,
                                                       test.segmentRegionsOnly, nullptr),
              ERR_SUCCESS);
    EXPECT_EQ(normalize(subRegions), test.expected);
  }
}

// An outline with inner points and some of the edges between all of them.
class RandomRegion {
 public:
  // Both generators start from the same seed, so a failing round comes back with the same number
  // in the next run.
  RandomRegion(unsigned seed) : m_random(seed), m_polygons(seed) {}

  Region region;
  std::set<DirectedEdge> outline;
  Arr<int[3]> triangles, neighbours;

  void next(double segmentShare) {
    region = {};
    TestPolygon const polygon = m_polygons.next();
    // Points that all but coincide stay out: triangles between them have no plane.
    Arr<int> loopSizes;
    int first = 0;
    for (int const size : polygon.loopSizes) {
      Arr<int>& contour = region.contours.extend();
      for (int i = first; i < first + size; ++i) {
        // This drops, among others, the points that RandomPolygons puts right next to the start of
        // a side. The contour then has fewer points than the polygon's loop, so the outline is
        // made from the new sizes.
        if (i > first && vecDist2d(polygon.points[i], polygon.points[i - 1]) < 1e-6) continue;
        contour.append(region.uvs.size());
        region.uvs.append(polygon.points[i]);
      }
      loopSizes.append(contour.size());
      first += size;
    }
    outline = getLoopEdges(loopSizes);
    // Inner points come after all the contour points, so the numbers in the outline stay valid,
    // and before the triangulation, which has to include them.
    addInnerPoints();
    ASSERT_EQ(DelaunayTriangulation::triangulatePlanarRegion(region.uvs, region.contours, triangles, &neighbours),
              ERR_SUCCESS);
    region.heights.resize(region.uvs.size());
    forEachInnerEdge([&](int a, int b, int, int) {
      // A share of 0.1 turns about every tenth inner edge into a segment; pick() yields fractions
      // here, even for whole limits.
      if (pick(0, 1) < segmentShare) region.addSegment(a, b);
    });
  }

  double pick(double low, double high) { return std::uniform_real_distribution<>(low, high)(m_random); }

  // Calls visit(start, end, triangle, the one beyond).
  template <class Visit>
  void forEachInnerEdge(Visit const& visit) const {
    for (int t = 0; t < triangles.size(); ++t) {
      for (int k = 0; k < 3; ++k) {
        // Both triangles know an inner edge, and only the lower-numbered one reports it. The
        // boundary, with -1 as neighbour, drops out by the same comparison. Triangle corners count
        // from 1, visited points from 0.
        if (neighbours[t][k] > t)
          visit(triangles[t][(k + 1) % 3] - 1, triangles[t][(k + 2) % 3] - 1, t, neighbours[t][k]);
      }
    }
  }

 private:
  void addInnerPoints() {
    Arr<Arr<double[2]>> polygons;
    for (Arr<int> const& contour : region.contours) {
      Arr<double[2]>& polygon = polygons.extend();
      for (int const id : contour) polygon.append(region.uvs[id]);
    }
    // The box around the outline limits where points are tried. Those that miss the region are
    // dropped, so there are at most 40 inner points.
    UV low = region.uvs[0], high = low;
    for (double const(&uv)[2] : region.uvs) {
      for (int k = 0; k < 2; ++k) {
        low[k] = std::min(low[k], uv[k]);
        high[k] = std::max(high[k], uv[k]);
      }
    }
    for (int i = 0; i < 40; ++i) {
      UV const point(pick(low.u, high.u), pick(low.v, high.v));
      if (isPntInAnyPolygonalRegion(polygons, point, false, true)) region.uvs.append(point);
    }
  }

  std::mt19937 m_random;
  RandomPolygons m_polygons;
};

// Whether the sub-regions cover the outline once.
void checkCover(Region const& region, std::vector<Loops> const& regions, std::set<DirectedEdge> const& outline) {
  std::set<DirectedEdge> edges;
  for (Loops const& loops : regions) {
    for (Loop const& loop : loops) {
      for (std::size_t i = 0; i < loop.size(); ++i) {
        // No two loops may run along an edge in the same direction, as they would then cover the
        // same side of it.
        ASSERT_TRUE(edges.insert({loop[i], loop[(i + 1) % loop.size()]}).second);
      }
    }
  }
  EXPECT_NEAR(getArea(region.uvs, edges), getArea(region.uvs, outline), 1e-9);
  // Edges between two sub-regions are there in both directions and drop out. The lookup needs the
  // copy: once 1-2 is erased from the set itself, 2-1 would no longer find its partner and would
  // stay.
  std::erase_if(edges, [&, all = edges](DirectedEdge const& edge) { return all.count({edge.second, edge.first}); });
  EXPECT_EQ(edges, outline);
}

TEST(AutoCreasing, DividesFlatRegionsBySegmentsAlone) {
  RandomRegion random(1);
  for (int i = 0; i < 1000; ++i) {
    SCOPED_TRACE(i);
    random.next(random.pick(0, 1));
    std::set<DirectedEdge> fixed;
    // One direction is enough, because the segments were added by the same walk over the inner
    // edges that looks them up below.
    for (int const(&ends)[2] : random.region.segments) fixed.insert({ends[0], ends[1]});
    DisjointIntSets pieces(random.triangles.size());
    random.forEachInnerEdge([&](int a, int b, int t, int beyond) {
      // Triangles on both sides of an edge that is no segment belong to the same piece, so each
      // set ends up as one expected sub-region.
      if (!fixed.count({a, b})) pieces.makeUnion(t, beyond);
    });
    std::set<int> kings;
    for (int t = 0; t < random.triangles.size(); ++t) kings.insert(pieces.findKing(t));
    Segments inner;
    random.forEachInnerEdge([&](int a, int b, int t, int beyond) {
      // A segment with the same piece on both sides divides nothing, for example one that ends
      // inside. Such segments are expected as inner ones.
      if (fixed.count({a, b}) && pieces.findKing(t) == pieces.findKing(beyond)) inner.push_back(std::minmax(a, b));
    });
    std::sort(inner.begin(), inner.end());

    Creased const result(random.region);
    ASSERT_EQ(result.err, ERR_SUCCESS);
    EXPECT_EQ(result.regions.size(), kings.size());
    EXPECT_EQ(result.innerSegments, inner);
    checkCover(random.region, result.regions, random.outline);
    // Stops at the first bad region instead of repeating the failure up to a thousand times.
    if (HasFailure()) return;
  }
}

TEST(AutoCreasing, MakesPlanarPieces) {
  RandomRegion random(2);
  int pieceCount = 0, triangleCount = 0;
  for (int i = 0; i < 500; ++i) {
    SCOPED_TRACE(i);
    random.next(0.1);
    // Two planes that meet somewhere in the region.
    Region& region = random.region;
    UV const ridge = region.uvs[0], slope(random.pick(-1, 1), random.pick(-1, 1));
    auto const getPoint = [&](int id) { return XYZ(region.uvs[id][0], region.uvs[id][1], region.heights[id]); };
    for (int id = 0; id < region.heights.size(); ++id) {
      // The region is flat on one side of a line through its first point and rises on the other.
      // With slope (1, 0), a point 2 to the right of it gets height 2, one to the left gets 0.
      region.heights[id] = std::max(0.0, vecDot2d(UV(region.uvs[id]) - ridge, slope));
    }
    // The rounds take turns with the criteria of value 0, 1 and 2.
    Creased const result(region, false, ACDiagonalSwapCriteria(i % 3));
    ASSERT_EQ(result.err, ERR_SUCCESS);
    checkCover(region, result.regions, random.outline);
    for (Loops const& loops : result.regions) {
      XYZ normal, start = getPoint(loops[0][0]);
      for (std::size_t k = 2; k < loops[0].size(); ++k) {
        XYZ cross;
        // The cross products of a fan from the first point add up to the normal of the whole loop.
        // Triangles that turn backwards at reflex corners subtract themselves, so the loop needn't
        // be convex.
        vecCross(getPoint(loops[0][k - 1]) - start, getPoint(loops[0][k]) - start, cross);
        normal = normal + cross;
      }
      if (normal.unit()) continue;
      for (Loop const& loop : loops) {
        // Holes are measured against the plane of the first loop as well.
        for (int const id : loop) ASSERT_NEAR(vecDot(getPoint(id) - start, normal), 0, 1e-6);
      }
    }
    pieceCount += static_cast<int>(result.regions.size());
    triangleCount += random.triangles.size();
    if (HasFailure()) return;
  }
  // Single triangles are planar anyway, so the checks above would pass if nothing were merged.
  // This demands fewer than half as many pieces as triangles.
  EXPECT_LT(pieceCount, triangleCount / 2);
}

TEST(AutoCreasingVersion, FallsBackToMostRecentRules) {
  DbgReportCapture reports;
  EXPECT_EQ(AutoCreasingVersion(0).getVersion(), 0);
  EXPECT_EQ(AutoCreasingVersion(1).getVersion(), 1);
  EXPECT_EQ(reports.get().size(), 0);
  // Both unknown numbers, one below and one above the known ones, end up as version 1. Each leaves
  // one report, which makes the two counted below.
  for (int const unknown : {-1, 2}) EXPECT_EQ(AutoCreasingVersion(unknown).getVersion(), 1);
  EXPECT_EQ(reports.count("Invalid version number for AutoCreasingVersion::setVersion"), 2);
}

}
