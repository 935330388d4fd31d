/*
 * Checks difference, intersection, union and gluing of planar regions by known areas, by the order
 * of the output and by random pairs. Results runs two operations on one processor and compares the
 * intersection with the standalone function, so each test that builds it checks both ways. Tests
 * that use PolygonGraph directly keep one order of calls: split at intersections, classify the
 * edges, then extract polygons or regions. Red is the first operand and blue the second.
 */
#include "regions/polygons/RegionBooleans.h"

#include <gtest/gtest.h>

#include <numeric>

#include "Triangulation/RandomPolygons.h"
#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/polygons/PolygonalRegion.h"
#include "regions/polygons/RegionSamples.h"

namespace {

// Sorting makes the lists comparable whatever order the regions come in; the order has its own
// test.
std::vector<double> getAreas(Arr<Region> const& regions) {
  std::vector<double> areas;
  for (Region const& region : regions) areas.push_back(getArea(region));
  std::sort(areas.begin(), areas.end());
  return areas;
}

double getSum(Arr<Region> const& regions) {
  std::vector<double> const areas = getAreas(regions);
  return std::accumulate(areas.begin(), areas.end(), 0.0);
}

struct Results {
  Arr<Region> difference, intersection;

  // Fatal gtest assertions can't be used in a constructor, so a failed check is recorded and the
  // rest still runs.
  Results(Region const& a, Region const& b) {
    RegionBooleans::BooleanProcessor const processor(a, b);
    EXPECT_EQ(processor.getABDifference(difference), ERR_SUCCESS);
    EXPECT_EQ(processor.getIntersection(intersection), ERR_SUCCESS);
    Arr<Region> alone;
    EXPECT_EQ(RegionBooleans::getRegionIntersection(a, b, alone), ERR_SUCCESS);
    EXPECT_EQ(alone.size(), intersection.size());
    EXPECT_NEAR(getSum(alone), getSum(intersection), 1e-9);
  }
};

TEST(RegionBooleansTest, RegionsAreCombined) {
  // The frame covers 36 - 16 = 20. The strip from x = 2 to 3 takes 1 from its lower and 1 from its
  // upper bar and leaves 8 on the left and 10 on the right. Glued, they cover 20 + 8 - 2 = 26.
  Region const square = makeRegion({makeSquare(0, 2)}), frame = makeRegion({makeSquare(0, 6), makeSquare(1, 5)});
  struct {
    Region a, b;
    std::vector<double> difference, intersection;  // areas of the regions
    double glued;                                  // 0: not one region
  } const cases[] = {
      {square, makeRegion({makeSquare(1, 3)}), {3}, {1}, 7},
      {square, makeRegion({makeRectangle(1, 0, 2, 2)}), {2}, {2}, 4},  // three sides in common
      {square, makeRegion({makeRectangle(2, 0, 3, 2)}), {4}, {}, 6},
      {square, makeRegion({makeSquare(2, 3)}), {4}, {}, 0},  // a corner in common
      {square, makeRegion({makeSquare(5, 6)}), {4}, {}, 0},
      {square, square, {}, {4}, 4},
      {square, {}, {4}, {}, 4},
      {frame, makeRegion({makeRectangle(2, -1, 3, 7)}), {8, 10}, {1, 1}, 26},
      {frame, makeRegion({makeSquare(1, 5)}), {20}, {}, 36},
      {frame, makeRegion({makeSquare(2, 3)}), {20}, {}, 0},  // an island in the hole
      {makeRegion({makeSquare(0, 6)}), makeRegion({makeSquare(1, 2)}), {35}, {1}, 36},
      {makeRegion({makeSquare(0, 4)}), makeRegion({{{2, 0}, {4, 2}, {2, 4}, {0, 2}, {2, 0}}}), {2, 2, 2, 2}, {8}, 16},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Results const results(test.a, test.b);
    EXPECT_EQ(getAreas(results.difference), test.difference);
    EXPECT_EQ(getAreas(results.intersection), test.intersection);
    Region glued;
    // Regions that meet in a corner or not at all don't become one, and the output then has no
    // area.
    EXPECT_EQ(gluePolygonalRegions(test.a, test.b, glued), test.glued > 0);
    EXPECT_EQ(getArea(glued), test.glued);
  }
}

// Lines divide the red region into parts that go to difference and intersection in turn: uprights
// at x = 1, 2 and 3 cut four strips of 4, two for either result. A line that ends inside, runs
// along a side or stays outside parts nothing, so the whole 16 remains in the difference.
TEST(RegionBooleansTest, OpenLinesCut) {
  Region const square = makeRegion({makeSquare(0, 4)}), frame = makeRegion({makeSquare(0, 4), makeSquare(1, 3)});
  // The lines meet at (2, 2) in the hole. One alone cuts the ring open without parting it, so its
  // 12 stay together; both split it into halves of 6.
  std::vector<UV> const toHole = {{-1, 2}, {2, 2}}, fromHole = {{2, 2}, {5, 2}};
  struct {
    Region region;
    std::vector<std::vector<UV>> lines;
    std::vector<double> difference, intersection;
  } const cases[] = {
      {square, {{{-1, 1}, {5, 1}}}, {4}, {12}},  // blue above, drawn either way
      {square, {{{5, 1}, {-1, 1}}}, {4}, {12}},
      {square, {{{4, 1}, {2, 1}, {0, 1}}}, {12}, {4}},
      {square, {{{1, -1}, {1, 5}}, {{2, -1}, {2, 5}}, {{3, -1}, {3, 5}}}, {4, 4}, {4, 4}},
      {square, {{{-1, -1}, {5, 5}}, {{-1, 5}, {5, -1}}}, {4, 4}, {4, 4}},
      {square, {{{-1, 1}, {3, 1}}}, {16}, {}},  // ends inside
      {square, {{{-1, 0}, {5, 0}}, {{5, 2}, {6, 3}}}, {16}, {}},
      {frame, {toHole}, {12}, {}},
      {frame, {toHole, fromHole}, {6}, {6}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Results const results(test.region, makeRegion(test.lines));
    EXPECT_EQ(getAreas(results.difference), test.difference);
    EXPECT_EQ(getAreas(results.intersection), test.intersection);
  }
}

TEST(RegionBooleansTest, AWindowCutsAPieceOutOfALargePolygon) {
  constexpr int CORNERS = 400;
  Region circle;
  Arr<double[2]>& polygon = circle.extend();
  for (int i = 0; i < CORNERS; ++i) polygon.append(UV(std::cos(TWO_PI * i / CORNERS), std::sin(TWO_PI * i / CORNERS)));
  polygon.append(UV(polygon.front()));
  // A regular polygon with n corners on the unit circle has the area n / 2 * sin(2 pi / n). The
  // window takes a quarter of it, and its sides pass through corners because 400 is divisible by
  // 4.
  double const quarter = CORNERS / 8 * std::sin(TWO_PI / CORNERS);
  EXPECT_NEAR(getSum(Results(circle, makeRegion({makeSquare(0, 2)})).intersection), quarter, 1e-9);
}

// Callers have stored polygons by their place.
TEST(RegionBooleansTest, ResultsKeepTheOrderOfTheInput) {
  Region const squares = makeRegion({makeRectangle(5, 0, 6, 1), makeRectangle(0, 0, 1, 1), makeRectangle(2, 0, 3, 1)});
  std::vector<double> places;
  for (Region const& region : Results(squares, makeRegion({makeSquare(50, 51)})).difference)
    places.push_back(region[0][0][0]);
  EXPECT_EQ(places, std::vector({5.0, 0.0, 2.0}));

  PolygonGraph graph(squares, {});
  graph.splitAtIntersections();
  graph.classifyEdges();
  places.clear();
  for (Arr<double[2]> polygon; graph.extractNextPolygon(&polygon);) places.push_back(polygon[0][0]);
  EXPECT_EQ(places, std::vector({5.0, 0.0, 2.0}));

  Results const results(makeRegion({makeSquare(0, 2)}), makeRegion({makeSquare(1, 3)}));
  EXPECT_EQ(UV(results.difference[0][0][0]), UV(0, 0));
  // (2, 2) is the one corner of the first square on the common part; the lower left corner (1, 1)
  // comes from the second square.
  EXPECT_EQ(UV(results.intersection[0][0][0]), UV(2, 2));
}

TEST(RegionBooleansTest, UnusablePolygonsAreLeftOut) {
  DbgReportCapture reports;
  // Only the square is usable. The open polygon is reported, while the empty one and the single
  // point drop out silently.
  Region red = makeRegion({makeSquare(0, 2), {{5, 0}, {6, 0}, {6, 1}}, {}, {{1, 1}}});
  Arr<Region> regions;
  EXPECT_EQ(RegionBooleans::getRegionDifference(red, {}, regions), ERR_SUCCESS);
  EXPECT_EQ(getAreas(regions), std::vector{4.0});
  EXPECT_EQ(reports.count("Open polygons are only supported for the blue polygon right now, not the red"), 1);
  EXPECT_EQ(reports.get().size(), 1);
}

TEST(RegionBooleansTest, PointsThatArentSetAreRefused) {
  Region const square = makeRegion({makeSquare(0, 2)});
  // NaN, infinity and a finite value that is far too large. One such polygon is enough to refuse
  // the call, whichever operand holds it.
  for (double const corner : {double(NAN), HUGE_VAL, -1e200}) {
    Region const wrong = makeRegion({makeSquare(0, 1), makeSquare(corner, 3)});
    Arr<Region> regions;
    EXPECT_EQ(RegionBooleans::getRegionDifference(square, wrong, regions), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(RegionBooleans::getRegionIntersection(wrong, square, regions), ERR_BAD_ARGUMENTS);
    Region glued;
    EXPECT_FALSE(gluePolygonalRegions(square, wrong, glued));
  }
}

// Sides and corners a hair apart are one, so that no slivers remain.
TEST(RegionBooleansTest, NearlyCommonSidesAreCommon) {
  for (double const gap : {-9e-9, -1e-12, 1e-12, 9e-9}) {
    Region const a = makeRegion({{{0, 0}, {3, 1}, {2, 4}, {-1, 3}, {0, 0}}});
    // One side of b follows the side of a from (3, 1) to (2, 4), with an extra corner in its
    // middle at (2.5, 2.5). A positive gap leaves a slit between them, a negative one an overlap,
    // and neither may show in the result.
    Region const b = makeRegion({{{3 + gap, 1}, {4, 5}, {2 + gap, 4}, {2.5 + gap, 2.5}, {3 + gap, 1}}});
    Region glued;
    ASSERT_TRUE(gluePolygonalRegions(a, b, glued));
    EXPECT_EQ(glued.size(), 1);
    EXPECT_EQ(Results(a, b).intersection.size(), 0);
  }
}

TEST(RegionBooleansTest, PolygonsAreExtractedOneByOne) {
  // Crosses itself in one place and comes back to a corner in another.
  PolygonGraph graph(makeRegion({{{0, 0}, {4, 4}, {4, 0}, {0, 4}, {-4, 4}, {-4, 0}, {0, 4}, {0, 0}}}), {});
  graph.splitAtIntersections();
  graph.classifyEdges();
  std::vector<double> areas;
  Arr<double[2]> polygon;
  // The return value counts the points including the closing one and is 0 when nothing is left.
  // The outline crosses itself at (2, 2) and returns to (0, 4), which gives triangles of 4, 4 and
  // 8. The one at the right is drawn clockwise but comes out with a positive area.
  while (int const count = graph.extractNextPolygon(&polygon)) {
    EXPECT_TRUE(count == 4 && polygon.size() == 4 && isPolygonClosed(polygon));
    areas.push_back(getArea(polygon));
  }
  std::sort(areas.begin(), areas.end());
  EXPECT_EQ(areas, (std::vector<double>{4, 4, 8}));
}

// Simple polygons with holes about one place. Some are moved to a grid, where sides overlap and may cross.
class RandomRegions {
 public:
  explicit RandomRegions(unsigned seed) : m_polygons(seed), m_random(seed) {}

  Region next() {
    TestPolygon const polygon = m_polygons.next();
    // One region in three goes to the grid on average, since pick includes both of its bounds.
    double const grid = pick(0, 2) ? 0 : 0.5;
    UV const shift(pick(-4, 4), pick(-4, 4));
    Region region;
    // The points of all loops lie in one array, so this index runs on from loop to loop.
    int next = 0;
    for (int const size : polygon.loopSizes) {
      Arr<double[2]>& loop = region.extend();
      for (int i = 0; i < size; ++i) {
        UV pnt = UV(polygon.points[next++]) + shift;
        if (grid > 0) pnt = {std::round(pnt.u / grid) * grid, std::round(pnt.v / grid) * grid};
        loop.append(pnt);
      }
      loop.append(UV(loop.front()));
    }
    return region;
  }

  int pick(int low, int high) { return std::uniform_int_distribution<>(low, high)(m_random); }

 private:
  RandomPolygons m_polygons;
  std::mt19937 m_random;
};

// A failed ASSERT only leaves this function, so the caller needs ASSERT_NO_FATAL_FAILURE to stop
// as well.
void expectValid(Arr<Region> const& regions) {
  for (Region const& region : regions) {
    for (int i = 0; i < region.size(); ++i) {
      ASSERT_TRUE(region[i].size() >= 4 && isPolygonClosed(region[i]));
      ASSERT_FALSE(polygonSelfIntersects(region[i]));
      // The outer polygon comes first and runs counter-clockwise; the holes after it run
      // clockwise.
      ASSERT_EQ(isPolygonClockwise(region[i]), i > 0);
      double inner[2];
      // The point is set only when the call returns zero. It shows that a hole lies within its
      // outer polygon.
      if (!findPointInPoly(region[i], inner)) {
        ASSERT_TRUE(pntInsidePolygon(inner, region[0]));
      }
    }
  }
}

// Counting, rather than stopping at the first hit, lets overlapping regions show as 2 where 1 is
// expected.
int countAround(UV const& pnt, Arr<Region> const& regions) {
  int count = 0;
  for (Region const& region : regions)
    count += isPntInPolygonalRegion(region, pnt, /*boundaryCounts=*/false, /*skipClosureCheck=*/false);
  return count;
}

TEST(RegionBooleansTest, RandomPairsAddUp) {
  RandomRegions random(1);
  for (int i = 0; i < 3000; ++i) {
    SCOPED_TRACE(i);
    // About one pair in ten consists of equal regions, whose sides all coincide.
    Region const a = random.next(), b = random.pick(0, 9) ? random.next() : a;
    PolygonGraph graph(a, b);
    graph.splitAtIntersections();
    graph.classifyEdges();
    Arr<Region> either;
    ASSERT_EQ(graph.getRegions([](bool red, bool blue) { return red || blue; }, either), ERR_SUCCESS);
    Results const results(a, b);
    // The braced list needs pointers of one type, and as_const gives the first the constness of
    // the others.
    for (auto const* regions : {&std::as_const(either), &results.difference, &results.intersection})
      ASSERT_NO_FATAL_FAILURE(expectValid(*regions));

    // The difference with nothing gives the area that an input has by the same rules as the
    // results. Then A + B must equal the union plus the intersection, and A the difference plus
    // the intersection.
    double const areaA = getSum(Results(a, {}).difference), areaB = getSum(Results(b, {}).difference);
    double const areaOfBoth = getSum(results.intersection), tol = 1e-5;
    ASSERT_NEAR(areaA + areaB, getSum(either) + areaOfBoth, tol);
    ASSERT_NEAR(areaA, getSum(results.difference) + areaOfBoth, tol);

    for (int k = 0; k < 10; ++k) {
      // Dividing by 100.1 keeps the points off the lines of the grid: k / 100.1 is a multiple of
      // 0.5 only if k is a multiple of 1001, which leaves just 0 within the range.
      UV const pnt(random.pick(-999, 999) / 100.1, random.pick(-999, 999) / 100.1);
      bool const inA = isPntInAnyPolygonalRegion(a, pnt, /*boundaryCounts=*/false, /*skipClosureCheck=*/false);
      bool const inB = isPntInAnyPolygonalRegion(b, pnt, /*boundaryCounts=*/false, /*skipClosureCheck=*/false);
      ASSERT_EQ(countAround(pnt, either), inA || inB);
      ASSERT_EQ(countAround(pnt, results.difference), inA && !inB);
      ASSERT_EQ(countAround(pnt, results.intersection), inA && inB);
    }
  }
}

}
