/*
 * Checks the queries that leave a RectangularGrid unchanged: picking, looking for lines near a
 * point or value, sorting boundary segments by neighbour, and telling layers from other regions.
 * Most run on the sample of three regions, where the line at x = 0.4 is in two pieces: segment 2
 * beside region 1 and segment 4 beside region 2. Segment 3 lies between those two regions at y =
 * 0.5. Segment lists are compared in order, since the order of a run along the boundary is part of
 * the result.
 */
#include <gtest/gtest.h>

#include <vector>

#include "basalt/diagnostics/Exceptions.h"
#include "regions/grid/RectangularGrid.h"
#include "regions/grid/SampleGrid.h"

namespace {
constexpr auto V = SampleGrid::V;
constexpr auto H = SampleGrid::H;

std::vector<int> toVector(Arr<int> const& list) { return std::vector<int>(list.begin(), list.end()); }

std::vector<std::vector<int>> toVectors(Arr<Arr<int>> const& runs) {
  std::vector<std::vector<int>> result;
  for (Arr<int> const& run : runs) result.push_back(toVector(run));
  return result;
}
}

TEST(GridQueriesTest, picksTheRegionAndTheNearestSegment) {
  RectangularGrid const grid = SampleGrid::makeThreeRegions();
  struct Case {
    double x, y;
    int regionId, segmentId;
  };
  // The segment is the closest one of the region found: (0.7, 0.1) is 0.1 from the bottom, segment
  // 6, and farther from the other sides. A point outside sets both ids to -1 besides failing.
  for (Case const& c : {Case{0.1, 0.3, 0, 0}, Case{0.7, 0.1, 1, 6}, Case{0.7, 0.9, 2, 9}, Case{0, 0.3, 0, 0},
                        Case{0.4, 0.2, 0, 2},  // a shared side belongs to the first region
                        Case{0.7, 0.5, 1, 3}, Case{1.1, 0.5, -1, -1}, Case{0.5, -0.1, -1, -1}}) {
    SCOPED_TRACE(testing::Message() << c.x << ", " << c.y);
    int regionId, segmentId;
    EXPECT_EQ(c.regionId < 0 ? ERR_FAILURE : ERR_SUCCESS, grid.pick(c.x, c.y, &regionId, &segmentId));
    EXPECT_EQ(c.regionId, regionId);
    EXPECT_EQ(c.segmentId, segmentId);
  }
}

TEST(GridQueriesTest, findsWhatASplitWouldMeet) {
  RectangularGrid const grid = SampleGrid::makeThreeRegions();
  struct Case {
    double x, y;
    GridSegment::Orientation orientation;
    int regionId, segment1, segment2;
  };
  // The two segments are those a cut through the point would end on, the lower or left one first.
  // For region 0 the height decides which piece of its right side is met: 2 at y = 0.3, 4 at y =
  // 0.7.
  for (Case const& c : {Case{0.7, 0.3, V, 1, 6, 3}, Case{0.7, 0.3, H, 1, 2, 7}, Case{0.95, 0.6, H, 2, 4, 8},
                        Case{0.45, 0.9, V, 2, 3, 9}, Case{0.1, 0.3, V, 0, 1, 5}, Case{0.1, 0.3, H, 0, 0, 2},
                        Case{0.1, 0.7, H, 0, 0, 4}}) {
    SCOPED_TRACE(testing::Message() << c.x << ", " << c.y << ", " << c.orientation);
    int regionId, segment1, segment2;
    EXPECT_EQ(ERR_SUCCESS,
              grid.findEnclosingRegionAndSegments(c.x, c.y, c.orientation, &regionId, &segment1, &segment2));
    EXPECT_EQ(c.regionId, regionId);
    EXPECT_EQ(c.segment1, segment1);
    EXPECT_EQ(c.segment2, segment2);
  }
  int regionId, segment1, segment2;
  // The point lies on the left side of the grid, so no region encloses it.
  EXPECT_EQ(ERR_FAILURE, grid.findEnclosingRegionAndSegments(0, 0.3, V, &regionId, &segment1, &segment2));
  EXPECT_EQ(-1, regionId);
}

TEST(GridQueriesTest, findsTheClosestLines) {
  RectangularGrid const grid = SampleGrid::makeThreeRegions();
  double above, below;
  bool isOn;
  EXPECT_EQ(ERR_SUCCESS, grid.getTransverseSplitExtents(0, H, 0.5, &above, &below, &isOn));
  EXPECT_EQ(1, above);  // the line that ends on the region's side doesn't count
  EXPECT_EQ(0, below);
  EXPECT_FALSE(isOn);
  EXPECT_EQ(ERR_SUCCESS, grid.getTransverseSplitExtents(2, H, 0.5, &above, &below, &isOn));
  // Region 2 begins at 0.5, so nothing of it lies below and the value stays unset; isOn tells that
  // the level is on a line.
  EXPECT_EQ(-UNSET_DOUBLE, below);
  EXPECT_TRUE(isOn);
  EXPECT_EQ(ERR_BAD_ARGUMENTS, grid.getTransverseSplitExtents(3, H, 0.5, &above, &below, &isOn));

  struct Case {
    double value, upper, lower;
  };
  // A line exactly at the value counts as the upper one. Beyond the grid both results are the
  // nearest outer line, such as 1 and 1 for the value 2.
  for (Case const& c : {Case{0.4, 0.4, 0}, Case{0.5, 1, 0.4}, Case{2, 1, 1}, Case{-1, 0, 0}}) {
    grid.getExactCutOffCoords(V, c.value, &above, &below);
    EXPECT_EQ(c.upper, above) << c.value;
    EXPECT_EQ(c.lower, below) << c.value;
  }
}

TEST(GridQueriesTest, cutsBoundariesIntoOutsideAndShared) {
  RectangularGrid const grid = SampleGrid::makeThreeRegions();
  Arr<int> ids;
  EXPECT_EQ(ERR_SUCCESS, grid.findBoundarySegIds(0, &ids, /*interiorOnly=*/true));
  EXPECT_EQ((std::vector<int>{2, 4}), toVector(ids));
  EXPECT_EQ(ERR_SUCCESS, grid.findCommonOrientedBndySegIds(1, 2, H, &ids));
  EXPECT_EQ((std::vector<int>{3}), toVector(ids));

  Arr<Arr<int>> outside, inside;
  EXPECT_EQ(ERR_SUCCESS, grid.findExteriorBoundary(*grid.findRegion(0), &outside));
  // The run goes on past the end of the region's segment list: 5 is the top, followed by 0 on the
  // left and 1 at the bottom.
  EXPECT_EQ((std::vector<std::vector<int>>{{5, 0, 1}}), toVectors(outside));

  Arr<Arr<double[2]>> outsidePoints, insidePoints;
  EXPECT_EQ(ERR_SUCCESS,
            grid.decomposeBoundaryPolygon(*grid.findRegion(1), &outsidePoints, &insidePoints, &outside, &inside, &ids));
  EXPECT_EQ((std::vector<std::vector<int>>{{6, 7}}), toVectors(outside));
  EXPECT_EQ((std::vector<std::vector<int>>{{3, 2}}), toVectors(inside));
  // These are the ids of the neighbouring regions, not of segments.
  EXPECT_EQ((std::vector<int>{0, 2}), toVector(ids));
  // Two segments give three points, from the right end of segment 3 to the lower end of segment 2.
  EXPECT_EQ((std::vector<UV>{{1, 0.5}, {0.4, 0.5}, {0.4, 0}}),
            std::vector<UV>(insidePoints[0].begin(), insidePoints[0].end()));

  RectangularGrid const single;
  EXPECT_EQ(ERR_SUCCESS, single.findExteriorBoundary(*single.findRegion(0), &outside));
  // With no neighbour there is no shared side to end a run at, so this call finds none and also
  // empties the list from before. decomposeBoundaryPolygon gives the whole loop instead, with five
  // points as the first corner comes again.
  EXPECT_TRUE(outside.empty());
  EXPECT_EQ(ERR_SUCCESS,
            single.decomposeBoundaryPolygon(*single.findRegion(0), &outsidePoints, &insidePoints, &outside, &inside));
  EXPECT_EQ((std::vector<std::vector<int>>{{0, 1, 2, 3}}), toVectors(outside));
  EXPECT_EQ(5, outsidePoints[0].size());
  EXPECT_TRUE(inside.empty());
}

TEST(GridQueriesTest, tellsLayersFromOtherRegions) {
  RectangularGrid const grid = SampleGrid::makeThreeRegions();
  EXPECT_TRUE(grid.isSimpleRegion(0));
  EXPECT_TRUE(grid.isRectangularRegion(1));
  // Region 1 is a rectangle but reaches only half the height, which also keeps the whole grid from
  // being layers.
  EXPECT_FALSE(grid.isSimpleRegion(1));
  EXPECT_FALSE(grid.isSimpleLayerStructureGrid());
  EXPECT_TRUE(RectangularGrid().isSimpleLayerStructureGrid());
  EXPECT_THROW((void)grid.isSimpleRegion(3), ArgumentOutOfRangeException);

  // The boundary names segment 1, but there is just segment 0.
  RectangularGrid const broken = SampleGrid::make({{V, 0, 0, -1}}, {{0, 1}});
  EXPECT_THROW((void)broken.isRectangularRegion(0), ArgumentsInconsistentException);
}

TEST(GridQueriesTest, findsTheSegmentsBetweenRegions) {
  RectangularGrid const grid = SampleGrid::makeThreeRegions();
  struct {
    int region1, region2;
    std::vector<int> segments;
  } const cases[] = {{0, 1, {2}}, {2, 0, {4}}, {1, 2, {3}}, {0, -1, {0, 1, 5}}};
  for (auto const& c : cases) {
    Arr<int> segments;
    EXPECT_EQ(ERR_SUCCESS, grid.findCommonBndySegids(c.region1, c.region2, &segments));
    EXPECT_EQ(c.segments, toVector(segments));
  }
}
