/*
 * Checks how closed polygons are sorted by containment into regions, an outer polygon followed by
 * its holes, and how points and polygons are compared with them. Containment is also tested
 * directly on the graph that records pairs and depths. Odd depths start a region and even ones are
 * holes. In the nesting test the input runs counter-clockwise, so a hole shows as a polygon whose
 * area changed its sign.
 */
#include "regions/polygons/PolygonalRegion.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "regions/polygons/PolygonContainmentGraph.h"
#include "regions/polygons/RegionSamples.h"

namespace {

TEST(PolygonalRegionTest, NestedPolygonsBecomeRegions) {
  // Four in each other, two beside each other in the innermost one, and one apart; all run counter-clockwise.
  Region polygons = makeRegion({makeSquare(2, 18), makeRectangle(5, 5, 8, 15), makeSquare(0, 20), makeSquare(4, 16),
                                makeRectangle(9, 5, 12, 15), makeSquare(3, 17), makeSquare(30, 31)});
  Region const before = polygons;
  Arr<Arr<int>> regions;
  sortAndOrientPolygonalRegionsIndices(polygons, regions);
  std::vector<std::vector<int>> indices;
  for (Arr<int> const& region : regions) indices.emplace_back(region.begin(), region.end());
  // Polygon 2 holds 0, which holds 5, then 3, and 3 holds both 1 and 4. Depths 1 to 5 alternate
  // between outer and hole, which gives {2, 0}, {5, 3}, {1} and {4}. The regions are ordered by
  // the index of their outer polygon.
  EXPECT_EQ(indices, (std::vector<std::vector<int>>{{1}, {2, 0}, {4}, {5, 3}, {6}}));
  Region oriented = before;
  orientPolygonalRegion(oriented);
  // Orienting without sorting must turn the same polygons.
  for (int i = 0; i < oriented.size(); ++i) EXPECT_EQ(getArea(oriented[i]), getArea(polygons[i]));
  for (int const hole : {0, 3}) EXPECT_EQ(getArea(polygons[hole]), -getArea(before[hole]));
  for (int const outer : {1, 2, 4, 5, 6}) EXPECT_EQ(getArea(polygons[outer]), getArea(before[outer]));
}

TEST(PolygonalRegionTest, PolygonsThatTouchAreNested) {
  struct {
    std::vector<UV> a, b;
    bool contains;
  } const cases[] = {
      {makeSquare(0, 4), makeRectangle(0, 0, 4, 2), true},  // all corners on the outer one
      {makeSquare(0, 4), {{2, 0}, {4, 2}, {2, 4}, {0, 2}, {2, 0}}, true},
      {makeSquare(0, 4), makeSquare(0, 4), false},
      {makeSquare(0, 4), makeRectangle(4, 0, 8, 4), false},
      {makeSquare(0, 4), makeSquare(1.00001, 4.00001), true},  // sticks out by less than the vertex tolerance
  };
  for (auto const& test : cases) {
    for (int const isSwapped : {0, 1}) {
      PolygonContainmentGraph graph;
      auto const region = isSwapped ? makeRegion({test.b, test.a}) : makeRegion({test.a, test.b});
      EXPECT_EQ(createPolygonContainmentGraph(region, &graph), ERR_SUCCESS);
      // Polygon a has the index isSwapped and b the other one, so the order of input must not
      // matter. A depth of 1 means that nothing contains the polygon.
      EXPECT_EQ(graph.m_contained[isSwapped].size(), test.contains);
      EXPECT_EQ(graph.m_depths[1 - isSwapped], test.contains ? 2 : 1);
    }
  }
}

// A chain of any length takes no more time than its pairs.
TEST(PolygonalRegionTest, ManyPolygonsMayLieInEachOther) {
  std::vector<std::vector<UV>> squares;
  for (int i = 0; i < 100; ++i) squares.push_back(makeSquare(i, 200 - i));
  Region polygons = makeRegion(squares);
  Arr<Region> regions;
  sortAndOrientPolygonalRegions(polygons, regions);
  // Depths 1 to 100 pair up as outer and hole, hence 50 regions.
  ASSERT_EQ(regions.size(), 50);
  for (Region const& region : regions) EXPECT_EQ(region.size(), 2);
}

// Squares with notches in different places, each with a corner that makes it look contained in the one before.
TEST(PolygonalRegionTest, CrossingPolygonsThatContainEachOtherInARingAreReported) {
  Region polygons = makeRegion({{{4, 4}, {4, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 4}, {4, 4}},
                                {{6, 4}, {6, 0}, {0, 0}, {0, 10}, {10, 10}, {10, 4}, {6, 4}},
                                {{2, 2}, {2, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 2}, {2, 2}}});
  DbgReportCapture reports;
  Arr<Arr<int>> regions;
  // In a ring no polygon is outermost, so sorting has to give up with a report instead of looping.
  sortAndOrientPolygonalRegionsIndices(polygons, regions);
  ASSERT_EQ(reports.get().size(), 3);
  EXPECT_EQ(reports.get()[2].message,
            "Maximum count exceeded in sortAndOrientPolygonalRegions; breaking out of probable endless loop");
}

TEST(PolygonalRegionTest, PointsLieInRegions) {
  Region const region = makeRegion({makeSquare(0, 10), makeSquare(2, 8), makeSquare(4, 6)});
  struct {
    UV pnt;
    bool inAny, inRegion;  // of the second, everything in the hole is outside
    bool isOnBoundary;
  } const cases[] = {
      {{1, 5}, true, true, false},    {{3, 5}, false, false, false}, {{5, 5}, true, false, false},
      {{11, 5}, false, false, false}, {{0, 5}, true, true, true},    {{2, 5}, true, true, true},
  };
  for (auto const& test : cases) {
    for (bool const boundaryCounts : {false, true}) {
      bool const counts = !test.isOnBoundary || boundaryCounts;
      // The first function takes nested polygons as filled and empty in turn, so (5, 5) in the
      // innermost square is inside. The second takes the first polygon as the outer one and the
      // rest as holes.
      EXPECT_EQ(isPntInAnyPolygonalRegion(region, test.pnt, boundaryCounts, false), test.inAny && counts);
      EXPECT_EQ(isPntInPolygonalRegion(region, test.pnt, boundaryCounts, false), test.inRegion && counts);
    }
  }

  Region open = region;
  // Removing point 4, the closing one, opens the polygon. With the closure check an open polygon
  // is left out: without the middle square (3, 5) lies inside, and without the outer one as well
  // it lies outside. Skipping the check keeps the hole in force.
  for (int const i : {1, 0}) {
    open[i].remove(4);
    EXPECT_EQ(isPntInPolygonalRegion(open, UV(3, 5), false, false), i == 1);
    EXPECT_EQ(isPntInAnyPolygonalRegion(open, UV(3, 5), false, false), i == 1);
    EXPECT_FALSE(isPntInPolygonalRegion(open, UV(3, 5), false, true));
  }
}

TEST(PolygonalRegionTest, EquivalentPolygonsMayBeginAnywhere) {
  std::vector<UV> const square = makeSquare(0, 1);
  Region const polygons = makeRegion({square,
                                      {square[2], square[3], square[0], square[1], square[2]},
                                      {square.rbegin(), square.rend()},
                                      makeSquare(0, 1.01)});
  EXPECT_TRUE(arePolygonsEquivalentCoincident(polygons[0], polygons[1], true, 0));
  EXPECT_FALSE(arePolygonsEquivalentCoincident(polygons[0], polygons[2], true, 0));
  EXPECT_FALSE(arePolygonsEquivalentCoincident(polygons[0], polygons[3], true, 0));
  // The far corner moves by 0.01 along both axes, about 0.014 in all, which is within 0.02.
  EXPECT_TRUE(arePolygonsEquivalentCoincident(polygons[0], polygons[3], true, 0.02));
}

}
