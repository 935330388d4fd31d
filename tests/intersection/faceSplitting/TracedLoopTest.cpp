/*
 * Cuts a square with a hole along y = 0.5 and checks on both pieces how points and other loops are
 * located.
 */
#include "intersection/faceSplitting/TracedLoop.h"

#include "intersection/faceSplitting/TracedSheet.h"

namespace {

TEST(TracedLoopTest, PointsAndLoopsAreFoundInside) {
  TracedSheet sheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
  ASSERT_EQ(sheet.trace({{{0, 0.5}, {4, 0.5}}}), ERR_SUCCESS);
  ASSERT_EQ(sheet.ccwLoops.size(), 2);
  TracedLoop const hole(sheet.face->getFirstLoop()->nextLoop());
  EXPECT_FALSE(hole.isCcwOnFace(sheet.face));
  for (int i : {0, 1}) {
    TracedLoop const& loop = *sheet.ccwLoops[i];
    auto const locate = [&](UV const& uv) {
      PntWithinState state;
      EXPECT_EQ(loop.pntWithin(sheet.face, uv, 1e-6, &state), ERR_SUCCESS);
      return state;
    };
    // The order of the pieces is left open, so a point tells them apart. It lies in the hole, yet
    // inside the upper piece: a traced loop is one outline and knows nothing of holes.
    bool const isUpper = locate({2, 2}) == PNT_INSIDE;
    EXPECT_EQ(locate({2, 0.25}), isUpper ? PNT_OUTSIDE : PNT_INSIDE);
    EXPECT_EQ(locate({2, 0.5}), PNT_ON_BOUNDARY);
    // Starts out wrong, so the call has to set it.
    bool contains = !isUpper;
    EXPECT_EQ(loop.containsTracedLoop(&hole, sheet.face, &contains), ERR_SUCCESS);
    EXPECT_EQ(contains, isUpper);
    // The two pieces only touch.
    EXPECT_EQ(loop.containsTracedLoop(sheet.ccwLoops[1 - i], sheet.face, &contains), ERR_SUCCESS);
    EXPECT_FALSE(contains);
  }
}

}
