/*
 * Checks the basic services of RectangularGrid: boundary points, segment ends, measures, argument
 * errors and storage, along with the helpers for sorted coordinates. Lookups come in two kinds,
 * those that return an error code and those that throw an exception naming the wrong argument, and
 * both are tested. Points are compared exactly, starting point and direction included, because
 * other code can rely on the order in which a boundary is walked.
 */
#include "regions/grid/RectangularGrid.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>
#include <vector>

#include "DamagedArchive.h"
#include "basalt/diagnostics/Exceptions.h"
#include "basalt/objects/Archive.h"
#include "regions/grid/GridCoordinates.h"
#include "regions/grid/SampleGrid.h"
#include "surfaces/analytic/Plane.h"
#include "topology/geometry/Geometry.h"

namespace {
std::vector<UV> getCorners(RectangularGrid const& grid, int regionId) {
  Arr<double[2]> points;
  EXPECT_EQ(ERR_SUCCESS, grid.getBoundaryPoints(*grid.findRegion(regionId), &points));
  return std::vector<UV>(points.begin(), points.end());
}

std::vector<double> merge(std::initializer_list<double> values, double tol) {
  Arr<double> list;
  for (double const value : values) list.append(value);
  sortAndMergeCoordinates(&list, tol);
  return std::vector<double>(list.begin(), list.end());
}

// Gives the name of the argument that the call complains about, or "none" if it returns normally.
// Exceptions of other types pass through and fail the test.
std::string getFaultyArgument(std::function<void()> const& call) {
  try {
    call();
  } catch (ArgumentException const& e) {
    EXPECT_STREQ("RectangularGrid", e.getFunctionId().getFile());
    return e.getArgumentName().c_str();
  }
  return "none";
}
}

TEST(RectangularGridTest, cornersRunCounterClockwiseAndSkipJunctions) {
  EXPECT_EQ((std::vector<UV>{{0, 1}, {0, 0}, {1, 0}, {1, 1}}), getCorners(RectangularGrid(), 0));
  RectangularGrid const grid = SampleGrid::makeThreeRegions();
  // One point is listed for each segment, where it begins. The right side of region 0 is in two
  // pieces, so (0.4, 0.5) between them is listed too.
  EXPECT_EQ((std::vector<UV>{{0, 1}, {0, 0}, {0.4, 0}, {0.4, 0.5}, {0.4, 1}}), getCorners(grid, 0));
  EXPECT_EQ((std::vector<UV>{{0.4, 0.5}, {0.4, 0}, {1, 0}, {1, 0.5}}), getCorners(grid, 1));

  using S = SampleGrid;
  RectangularGrid const clockwise =
      S::make({{S::V, 0, 0, -1}, {S::H, 0, 0, -1}, {S::V, 1, 0, -1}, {S::H, 1, 0, -1}}, {{3, 2, 1, 0}});
  EXPECT_FALSE(clockwise.isBndyCcw(*clockwise.findRegion(0)));
  EXPECT_TRUE(grid.isBndyCcw(*grid.findRegion(0)));
}

TEST(RectangularGridTest, segmentEndsFollowTheBoundaryOrTheLine) {
  RectangularGrid const grid = SampleGrid::makeThreeRegions();
  UV a, b;
  // With a region given, the ends follow its counterclockwise boundary. Without one, as for
  // segment 9 below, they run from the lower coordinate to the higher, though region 2 has its top
  // the other way round.
  grid.getSegmentEndPoints(4, 2, &a, &b);  // down the left side of the region
  EXPECT_EQ(UV(0.4, 1), a);
  EXPECT_EQ(UV(0.4, 0.5), b);
  grid.getSegmentEndPoints(9, &a, &b);
  EXPECT_EQ(UV(0.4, 1), a);
  EXPECT_EQ(UV(1, 1), b);

  // Segment 9 is the top of region 2 and no side of region 0.
  EXPECT_EQ(ERR_FAILURE, grid.getEndPoints(9, 0, a, b));
  EXPECT_EQ(ERR_BAD_ARGUMENTS, grid.getEndPoints(9, 2, nullptr, b));
}

TEST(RectangularGridTest, measuresRegionsAndTheWhole) {
  RectangularGrid grid = SampleGrid::makeThreeRegions();
  EXPECT_DOUBLE_EQ(0.6, grid.getWidth(1));
  EXPECT_DOUBLE_EQ(0.5, grid.getLength(1));
  double total;
  EXPECT_EQ(ERR_SUCCESS, grid.getTotalWidth(&total));
  EXPECT_EQ(1, total);
  EXPECT_EQ(ERR_FAILURE, grid.getWidth(3, &total));

  grid.clear();
  // A grid without regions gives corners with opposite unset values, not a box of size zero.
  EXPECT_EQ(UV(UNSET_DOUBLE, UNSET_DOUBLE), grid.getLowerLeftCorner());
  EXPECT_EQ(UV(-UNSET_DOUBLE, -UNSET_DOUBLE), grid.getUpperRightCorner());
}

TEST(RectangularGridTest, wrongArgumentsAreNamed) {
  RectangularGrid const grid;
  UV uv;
  EXPECT_EQ("regionId", getFaultyArgument([&] { (void)grid.getRectangularGridRegion(-1); }));
  EXPECT_EQ("regionId", getFaultyArgument([&] { (void)grid.getEnvelope(1); }));
  EXPECT_EQ("regionId", getFaultyArgument([&] { (void)grid.getLength(1); }));
  EXPECT_EQ("segmentId", getFaultyArgument([&] { (void)grid.getRectangularGridSegment(4); }));
  // All of the arguments are wrong here. The checks go in order: first end, second end, then the
  // region, ahead of the missing segment.
  EXPECT_EQ("pEnd1", getFaultyArgument([&] { grid.getSegmentEndPoints(9, 9, nullptr, nullptr); }));
  EXPECT_EQ("pEnd2", getFaultyArgument([&] { grid.getSegmentEndPoints(9, 9, &uv, nullptr); }));
  EXPECT_EQ("regionId", getFaultyArgument([&] { grid.getSegmentEndPoints(9, 9, &uv, &uv); }));
  EXPECT_THROW(grid.getSegmentEndPoints(0, nullptr, &uv), InternalException);

  GridSegment segment = grid.getRectangularGridSegment(0);
  // A segment has sides 0 and 1; setting another one is ignored and reading it gives -1.
  segment.setRegionId(2, 7);
  EXPECT_EQ(-1, segment.getRegionId(2));
  EXPECT_EQ(-1, segment.getRegionId(-1));
}

TEST(RectangularGridTest, survivesTheArchive) {
  RectangularGrid const grid = SampleGrid::makeThreeRegions();
  std::vector<uint8_t> bytes;
  ASSERT_EQ(ERR_SUCCESS, storeObject(&grid, RectangularGrid::s_GetARunTimeClass(), &bytes));
  void* object = nullptr;
  ASSERT_EQ(ERR_SUCCESS, loadObject(bytes, RectangularGrid::s_GetARunTimeClass(), &object));
  // loadObject hands back a plain pointer, which has to be owned here to be freed.
  Owner<RectangularGrid> const loaded(static_cast<RectangularGrid*>(object));
  ASSERT_EQ(3, loaded->numRegions());
  for (int id = 0; id < 3; ++id) EXPECT_EQ(getCorners(grid, id), getCorners(*loaded, id));
  EXPECT_EQ(2, loaded->findSegment(3)->getRegionId(1));
}

TEST(GridCoordinatesTest, chainsOfCloseValuesLeaveTheLowest) {
  // Sorted, the values are 0, 0.1, 0.2, 1. The third is more than 0.15 from 0 but close to 0.1, so
  // the chain takes it along.
  EXPECT_EQ((std::vector<double>{0, 1}), merge({0.2, 1, 0.1, 0}, 0.15));
  // Even with a tolerance of 0, values 1e-10 apart are merged, while 1e-6 stays.
  EXPECT_EQ((std::vector<double>{0, 1e-6}), merge({1e-6, 1e-10, 0}, 0));
  Arr<double> list;
  EXPECT_EQ(-1, findClosestCoordinate(1, list));
  for (double const value : {0, 2, 4}) list.append(value);
  // 1 is as far from 0 as from 2, and the lower one wins.
  EXPECT_EQ(0, findClosestCoordinate(1, list));
  EXPECT_EQ(2, findClosestCoordinate(9, list));
}

TEST(RectangularGridTest, damagedGridsAreRefusedOrJudged) {
  // Both results are dropped, since either answer will do for a damaged grid as long as the calls
  // return.
  judgeDamaged(SampleGrid::makeThreeRegions(), [](RectangularGrid const& grid) {
    (void)grid.isValid();
    Geometry geom{TessEpsCntrl()};
    (void)grid.getGeometry(Plane(XYZ(0, 0, 1), XYZ()), {}, &geom);
  });
}
