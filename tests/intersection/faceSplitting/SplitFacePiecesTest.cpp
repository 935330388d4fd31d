/*
 * Checks how a piece of a split face gets its tag from the edges along its loop. New edges from
 * the cut take precedence, and the sign tells whether the loop runs along or against them.
 */
#include "intersection/faceSplitting/SplitFacePieces.h"

#include "intersection/faceSplitting/TracedSheet.h"

namespace {

// The two pieces beside a cut get numbers that differ in sign.
TEST(SplitFacePiecesTest, TagsComeFromTheNewEdges) {
  TracedSheet sheet;
  ASSERT_EQ(sheet.trace({{{0, 1}, {1, 1.5}, {2, 1}}}), ERR_SUCCESS);
  int const first = sheet.edges[0][0]->getTag(), second = sheet.edges[0][1]->getTag();
  ASSERT_LT(first, second);
  for (int i : {0, 1}) {
    TracedLoop const* const loop = sheet.ccwLoops[i];
    // The new edges in a loop run the same way, so the last one seen speaks for the cut.
    bool runsAgainst = false;
    for (int k = 0; k < loop->numEdges(); ++k) {
      Edge* edge = nullptr;
      bool isNew = false, reversed = false;
      ASSERT_EQ(loop->getEdge(k, &edge, &isNew, &reversed), ERR_SUCCESS);
      if (isNew) runsAgainst = reversed;
    }
    // Going against the cut, the loop meets the second edge first, hence -second. The newer
    // function takes the smaller tag in both directions.
    EXPECT_EQ(getTagForSplitFace(loop), runsAgainst ? -second : first);
    EXPECT_EQ(getTagForSplitFaceNew(loop, /*negate=*/false), runsAgainst ? -first : first);
    EXPECT_EQ(getTagForSplitFaceNew(loop, /*negate=*/true), runsAgainst ? first : -first);
  }
  SheetWithHistory const whole;
  TracedLoop const uncut(whole.face->getFirstLoop());
  EXPECT_EQ(getTagForSplitFace(&uncut), NO_EDGE_TAG);
  // Without new edges it falls back to the smallest tag in the loop, and negate has no effect.
  EXPECT_EQ(getTagForSplitFaceNew(&uncut, /*negate=*/true), 101);
  EXPECT_EQ(getMinEdgeTag(whole.face->getFirstLoop()), 101);
  EXPECT_EQ(getMinEdgeTag(std::make_unique<EdgeLoop>().get()), NO_EDGE_TAG);
}

}
