#include <gtest/gtest.h>

#include "regions/grid/RectangularGrid.h"
#include "regions/grid/SampleGrid.h"

namespace {
constexpr auto V = SampleGrid::V;
constexpr auto H = SampleGrid::H;
}

TEST(GridEditsTest, splitsAndMergesBack) {
  RectangularGrid grid;
  int regionId, segmentId;
  ASSERT_EQ(ERR_SUCCESS, grid.splitRegion(0, 0.4, V, &regionId, &segmentId));
  EXPECT_EQ(1, regionId);
  EXPECT_EQ(7, grid.getSegments().size());
  EXPECT_DOUBLE_EQ(0.6, grid.getWidth(1));
  EXPECT_EQ(ERR_FAILURE, grid.splitRegion(0, 0.4, V, nullptr, nullptr));
  EXPECT_EQ(ERR_FAILURE, grid.splitRegion(0, 1.0, H, nullptr, nullptr));

  ASSERT_EQ(ERR_SUCCESS, grid.splitRegion(0, 0.5, H, &regionId, &segmentId));
  EXPECT_EQ(3, grid.numRegions());
  EXPECT_EQ(10, grid.getSegments().size());
  EXPECT_EQ(6, grid.findRegion(1)->getSegmentIds().size());
  EXPECT_TRUE(grid.isValid());

  ASSERT_EQ(ERR_SUCCESS, grid.mergeRegions(0, regionId));
  ASSERT_EQ(ERR_SUCCESS, grid.mergeRegions(0, 1));
  EXPECT_TRUE(grid.isEqual(RectangularGrid()));
}

TEST(GridEditsTest, failedEditsChangeNothing) {
  RectangularGrid grid = SampleGrid::makeThreeRegions();
  EXPECT_EQ(ERR_FAILURE, grid.mergeRegions(0, 7));
  EXPECT_EQ(ERR_FAILURE, grid.moveSegment(99, 0.5, /*skipRegen=*/false));
  EXPECT_EQ(ERR_FAILURE, grid.splitRegion(1, 0.2, V, nullptr, nullptr));  // region 1 begins at 0.4
  EXPECT_EQ(ERR_FAILURE, grid.splitRegion(7, 0.2, V, nullptr, nullptr));
  EXPECT_EQ(ERR_BAD_ARGUMENTS, grid.removeRegionFromGrid(7));
  EXPECT_TRUE(grid.isEqual(SampleGrid::makeThreeRegions()));

  EXPECT_EQ(ERR_SUCCESS, grid.moveSegment(3, 0.7, /*skipRegen=*/false));
  EXPECT_DOUBLE_EQ(0.7, grid.getLength(1));
  EXPECT_EQ(ERR_SUCCESS, grid.removeRegionFromGrid(0));
  EXPECT_FALSE(grid.isValid());
}
