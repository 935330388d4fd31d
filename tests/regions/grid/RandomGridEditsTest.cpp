/*
 * Runs 50 rounds of 40 random splits and merges, each round on a fresh unit square, and checks
 * after every step that the grid is valid and each cell has an existing region.
 */
#include <gtest/gtest.h>

#include <random>

#include "regions/grid/RectangularGrid.h"

// Whatever edits succeed, the regions cover the grid once and keep its area.
TEST(RandomGridEditsTest, editsLeaveTheGridValid) {
  // A fixed seed and a plain remainder give the same numbers with any standard library, which the
  // standard's distributions don't promise.
  std::mt19937 random(1);
  auto const pick = [&](int count) { return static_cast<int>(random() % count); };
  int numMerged = 0, numSplit = 0;
  for (int round = 0; round < 50; ++round) {
    RectangularGrid grid;
    for (int step = 0; step < 40; ++step) {
      SCOPED_TRACE(testing::Message() << round << ", " << step);
      // Merged regions leave gaps in the ids, so a region is drawn by its place in the list.
      auto const idAt = [&](int i) { return grid.getRegions()[i].getId(); };
      if (pick(5) < 3) {
        auto const orientation = static_cast<GridSegment::Orientation>(pick(2));
        // Multiples of 0.05 between the sides make cuts meet existing lines often.
        double const x = (pick(19) + 1) / 20.0, y = (pick(19) + 1) / 20.0;
        numSplit += grid.splitRegion(x, y, orientation, nullptr, nullptr) == ERR_SUCCESS;
      } else if (grid.numRegions() > 1) {
        numMerged += grid.mergeRegions(idAt(pick(grid.numRegions())), idAt(pick(grid.numRegions()))) == ERR_SUCCESS;
      }
      ASSERT_TRUE(grid.isValid());
      for (int const cell : grid.getBlockGrid()->m_cells) ASSERT_TRUE(grid.isValidRegionId(cell));
    }
  }
  // Edits may fail, so these bounds keep the test from passing when hardly one succeeds.
  EXPECT_GT(numSplit, 500);
  EXPECT_GT(numMerged, 100);
}
