/*
 * Checks the edits of a RectangularGrid: splitting, merging, moving a segment and removing a
 * region. splitRegion comes in two forms that differ in the type of the first argument: an int is
 * a region id, followed by the coordinate of the cut, while a double is the u of a point, followed
 * by its v. So 1.0 and 1 are not interchangeable in these calls. A cut that would add no new line
 * fails, and failed edits must leave the grid as it was.
 */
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
  // The cut divides top and bottom, which makes six segments of four, and the new line is the
  // seventh.
  EXPECT_EQ(7, grid.getSegments().size());
  EXPECT_DOUBLE_EQ(0.6, grid.getWidth(1));
  // Region 0 now ends at 0.4 and its top is at 1, so both cuts would fall on existing sides.
  EXPECT_EQ(ERR_FAILURE, grid.splitRegion(0, 0.4, V, nullptr, nullptr));
  EXPECT_EQ(ERR_FAILURE, grid.splitRegion(0, 1.0, H, nullptr, nullptr));

  ASSERT_EQ(ERR_SUCCESS, grid.splitRegion(0, 0.5, H, &regionId, &segmentId));
  EXPECT_EQ(3, grid.numRegions());
  // The left side and the line at 0.4 are each cut in two, and the new line comes on top: 7 + 3.
  EXPECT_EQ(10, grid.getSegments().size());
  // Region 1 has five pieces around it, as its left side is now in two; the list holds one id more
  // to close the loop.
  EXPECT_EQ(6, grid.findRegion(1)->getSegmentIds().size());
  EXPECT_TRUE(grid.isValid());

  ASSERT_EQ(ERR_SUCCESS, grid.mergeRegions(0, regionId));
  ASSERT_EQ(ERR_SUCCESS, grid.mergeRegions(0, 1));
  EXPECT_TRUE(grid.isEqual(RectangularGrid()));
}

// A U whose arms hold two regions, with a line between them from arm to arm.
TEST(GridEditsTest, cutsEndAtTheNextSides) {
  // Columns meet at x = 1 and 2, and the middle one is divided at y = 1 and 1.5. Merging its
  // lowest part with both outer columns makes the U and leaves three regions.
  RectangularGrid u(0, 3, 0, 2);
  ASSERT_EQ(ERR_SUCCESS, u.splitRegion(1.0, 1, V, nullptr, nullptr));
  ASSERT_EQ(ERR_SUCCESS, u.splitRegion(2.0, 1, V, nullptr, nullptr));
  ASSERT_EQ(ERR_SUCCESS, u.splitRegion(1.5, 1, H, nullptr, nullptr));
  ASSERT_EQ(ERR_SUCCESS, u.splitRegion(1.5, 1.5, H, nullptr, nullptr));
  auto const getRegionAt = [](RectangularGrid const& grid, UV const& pnt) {
    int region, segment;
    (void)grid.pick(pnt.u, pnt.v, &region, &segment);
    return region;
  };
  UV const bottom(1.5, 0.25), leftArm(0.25, 1.75), rightArm(2.75, 1.75);
  ASSERT_EQ(ERR_SUCCESS, u.mergeRegions(getRegionAt(u, bottom), getRegionAt(u, leftArm)));
  ASSERT_EQ(ERR_SUCCESS, u.mergeRegions(getRegionAt(u, bottom), getRegionAt(u, rightArm)));

  // Each cut must part one arm and leave the other joined to the bottom. At y = 1.5 the level runs
  // through both arms, but the cut stops at x = 1, the side of the arm it began in.
  struct {
    char const* name;
    UV pnt;
    GridSegment::Orientation orientation;
    UV parted, together[2];
  } const cases[] = {
      {"down from a corner", {1, 0.5}, V, leftArm, {rightArm, bottom}},
      {"from a corner to the side", {2.5, 1}, H, rightArm, {leftArm, bottom}},
      {"through an arm", {0.5, 1.25}, H, leftArm, {rightArm, bottom}},
      {"a neighbour's line goes on", {0.9, 1.5}, H, leftArm, {rightArm, bottom}},
      {"the same, off by rounding", {0.9, 1.5 + 1e-15}, H, leftArm, {rightArm, bottom}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    RectangularGrid grid(u);
    EXPECT_EQ(ERR_SUCCESS, grid.splitRegion(c.pnt.u, c.pnt.v, c.orientation, nullptr, nullptr));
    EXPECT_EQ(4, grid.numRegions());
    EXPECT_EQ(getRegionAt(grid, c.together[0]), getRegionAt(grid, c.together[1]));
    EXPECT_NE(getRegionAt(grid, c.together[0]), getRegionAt(grid, c.parted));
  }
  // The point is on the arm's side, or so close that it counts as on it, and a line is already
  // there.
  for (double const x : {1.0, 1 - 1e-12}) EXPECT_EQ(ERR_FAILURE, u.splitRegion(x, 1.5, V, nullptr, nullptr)) << x;
}

TEST(GridEditsTest, cutsGoOnFromTheFarEndOfALine) {
  RectangularGrid l(0, 2, 0, 2);
  ASSERT_EQ(ERR_SUCCESS, l.splitRegion(1.0, 1, V, nullptr, nullptr));
  ASSERT_EQ(ERR_SUCCESS, l.splitRegion(1.5, 1, H, nullptr, nullptr));
  int bottom, segment;
  ASSERT_EQ(ERR_SUCCESS, l.pick(1.5, 0.5, &bottom, &segment));
  // Region 0 becomes an L around the upper right region, whose lower side runs from x = 1 to 2 at
  // y = 1.
  ASSERT_EQ(ERR_SUCCESS, l.mergeRegions(0, bottom));
  for (Err const expected : {ERR_SUCCESS, ERR_FAILURE}) {  // the second time nothing is left to cut
    // The point is at the right end of that side. The cut goes on from its other end, from x = 1
    // to 0, and parts the L.
    EXPECT_EQ(expected, l.splitRegion(2.0, 1, H, nullptr, nullptr));
    EXPECT_EQ(3, l.numRegions());
  }
}

TEST(GridEditsTest, failedEditsChangeNothing) {
  RectangularGrid grid = SampleGrid::makeThreeRegions();
  EXPECT_EQ(ERR_FAILURE, grid.mergeRegions(0, 7));
  EXPECT_EQ(ERR_FAILURE, grid.moveSegment(99, 0.5, /*skipRegen=*/false));
  EXPECT_EQ(ERR_FAILURE, grid.splitRegion(1, 0.2, V, nullptr, nullptr));  // region 1 begins at 0.4
  EXPECT_EQ(ERR_FAILURE, grid.splitRegion(7, 0.2, V, nullptr, nullptr));
  EXPECT_EQ(ERR_BAD_ARGUMENTS, grid.removeRegionFromGrid(7));
  EXPECT_TRUE(grid.isEqual(SampleGrid::makeThreeRegions()));

  // Segment 3 is the line between regions 1 and 2, so region 1 grows from 0.5 to 0.7 in height.
  EXPECT_EQ(ERR_SUCCESS, grid.moveSegment(3, 0.7, /*skipRegen=*/false));
  EXPECT_DOUBLE_EQ(0.7, grid.getLength(1));
  EXPECT_EQ(ERR_SUCCESS, grid.removeRegionFromGrid(0));
  // Removing a region doesn't let its neighbours fill the space, so a hole is left.
  EXPECT_FALSE(grid.isValid());
}
