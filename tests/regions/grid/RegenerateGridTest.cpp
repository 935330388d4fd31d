/*
 * Checks regen, which brings segments, regions and cells back into agreement after coordinates or
 * boundaries have changed. It cuts segments where others end on them, drops regions that have lost
 * their width or height, and joins what no longer needs to be divided. A grid that is already in
 * order must come through unchanged, and input that describes no grid must give an error.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "regions/grid/RectangularGrid.h"
#include "regions/grid/SampleGrid.h"

namespace {
constexpr auto V = SampleGrid::V;
constexpr auto H = SampleGrid::H;
}

TEST(RegenerateGridTest, cutsSegmentsWhereOthersEnd) {
  // Region 0 is left of x = 0.4, which no junction divides yet.
  RectangularGrid grid = SampleGrid::make({{V, 0, 0, -1},
                                           {H, 0, 0, -1},
                                           {V, 0.4, 0, 1},
                                           {H, 1, 0, -1},
                                           {H, 0, 1, -1},
                                           {V, 1, 1, -1},
                                           {H, 0.5, 1, 2},
                                           {V, 1, 2, -1},
                                           {H, 1, 2, -1}},
                                          {{0, 1, 2, 3}, {2, 4, 5, 6}, {2, 6, 7, 8}});
  ASSERT_EQ(ERR_SUCCESS, grid.regen());
  // Segment 6 ends on segment 2 at y = 0.5, so segment 2 becomes two pieces and nine segments
  // become ten.
  EXPECT_EQ(10, grid.getSegments().size());
  EXPECT_TRUE(grid.isEqual(SampleGrid::makeThreeRegions()));
  // Five pieces, since the right side counts twice, and one more id to close the loop.
  EXPECT_EQ(6, grid.findRegion(0)->getSegmentIds().size());
  // Segment 6 touches region 0 with an end, which doesn't make it a side.
  EXPECT_FALSE(grid.findSegment(6)->boundsRegion(0));

  RectangularGrid const before = grid;
  ASSERT_EQ(ERR_SUCCESS, grid.regen());
  EXPECT_TRUE(grid.isEqual(before));
  EXPECT_EQ(10, grid.getSegments().size());
}

TEST(RegenerateGridTest, dropsRegionsWithoutExtent) {
  RectangularGrid grid = SampleGrid::makeThreeRegions();
  // Moves both pieces of region 0's right side onto its left side, which leaves it no width.
  for (int const id : {2, 4}) grid.findSegment(id)->setCoordinate(0);
  ASSERT_EQ(ERR_SUCCESS, grid.regen());
  EXPECT_EQ(2, grid.numRegions());
  EXPECT_FALSE(grid.isValidRegionId(0));
  // Region 0's own left, bottom and top are gone, 10 - 3; segments 2 and 4 are now the outer left
  // side.
  EXPECT_EQ(7, grid.getSegments().size());
  for (GridSegment const& segment : grid.getSegments()) EXPECT_FALSE(segment.boundsRegion(0));
}

TEST(RegenerateGridTest, flattenedRegionsLeaveNoLineBehind) {
  // Region 1 surrounds region 0 but for the bottom.
  RectangularGrid grid = SampleGrid::make({{H, 0, 0, -1},
                                           {V, 0.75, 0, 1},
                                           {H, 0.5, 0, 1},
                                           {V, 0.25, 0, 1},
                                           {H, 0, 1, -1},
                                           {V, 1, 1, -1},
                                           {H, 1, 1, -1},
                                           {V, 0, 1, -1},
                                           {H, 0, 1, -1}},
                                          {{0, 1, 2, 3}, {8, 3, 2, 1, 4, 5, 6, 7}});
  // The left side of region 0 lands on its right side at 0.75. Region 1 would now have itself on
  // both sides of that line, so the line must go and the two pieces of the bottom become one: four
  // sides, one cell.
  ASSERT_EQ(ERR_SUCCESS, grid.moveSegment(3, 0.75, /*skipRegen=*/false));
  EXPECT_EQ(4, grid.getSegments().size());
  EXPECT_EQ(1, grid.getBlockGrid()->m_cells.size());
  // The result has to be sound enough for another run.
  EXPECT_EQ(ERR_SUCCESS, grid.regen());
}

TEST(RegenerateGridTest, refusesWhatIsNoGrid) {
  RectangularGrid empty;
  empty.clear();
  EXPECT_EQ(ERR_BAD_ARGUMENTS, empty.regen());

  DbgReportCapture reports;
  // The boundary goes from one vertical side straight to the other, and parallel lines have no
  // corner in common.
  RectangularGrid bent = SampleGrid::make({{V, 0, 0, -1}, {V, 1, 0, -1}, {H, 0, 0, -1}, {H, 1, 0, -1}}, {{0, 1, 2, 3}});
  EXPECT_EQ(ERR_FAILURE, bent.regen());
  EXPECT_EQ(1, reports.count("Error constucting geometric description of grid region."));

  // More horizontal lines than there are numbers for.
  RectangularGrid crowded = SampleGrid::makeCrowded(10001);
  EXPECT_EQ(ERR_FAILURE, crowded.regen());
}
