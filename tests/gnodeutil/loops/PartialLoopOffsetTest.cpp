/*
 * Tests moving the curves of a closed planar loop sideways, with a distance of its own for each
 * curve. offsetLoop packs the distances and makes the call, and the tests compare the corners and
 * tags of the result. A curve with distance 0 stays on its line but is lengthened or cut to meet
 * its moved neighbours.
 */
#include "gnodeutil/loops/PartialLoopOffset.h"

#include <gtest/gtest.h>

#include "topology/SampleProfiles.h"

namespace {

XYZ const Z(0, 0, 1);

Err offsetLoop(Owner<CurveLoop>& result, CurveLoop const* loop, std::vector<double> const& distances,
               bool tagByIndex = false) {
  Arr<double> offsets;
  for (double const distance : distances) offsets.append(distance);
  return mock_partiallyOffsetPlanarClosedCurveLoop(loop, Z, result, offsets, tagByIndex, nullptr, 0, 0, 0);
}

TEST(PartialLoopOffsetTest, NeighboursFollowTheMovedCurves) {
  Owner<CurveLoop> const square = makePolygonLoop({{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {0, 1, 0}}, /*firstId=*/21);
  struct {
    std::vector<double> distances;
    bool tagByIndex;
    XYZ corners[4];
  } const cases[] = {
      {{0, 0, 0, 0}, false, {{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {0, 1, 0}}},
      {{0.1, 0, 0, 0}, true, {{0, -0.1, 0}, {2, -0.1, 0}, {2, 1, 0}, {0, 1, 0}}},
      {{0, -0.5, 0.25, 0}, false, {{0, 0, 0}, {1.5, 0, 0}, {1.5, 1.25, 0}, {0, 1.25, 0}}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<CurveLoop> result;
    ASSERT_EQ(offsetLoop(result, square.get(), test.distances, test.tagByIndex), ERR_SUCCESS);
    ASSERT_EQ(result->numCurves(), 4);
    for (int i = 0; i < 4; ++i) {
      XYZ start;
      result->getCurves()[i]->getEnd(0, start);
      EXPECT_LT(vecDist(start, test.corners[i]), 1e-9);
      // Curves keep the tags they had, 21 to 24, unless tagByIndex numbers them from 0.
      EXPECT_EQ(result->getCurves()[i]->getTag(), test.tagByIndex ? i : 21 + i);
    }
  }
}

TEST(PartialLoopOffsetTest, DistancesThatDontSuitTheLoop) {
  Owner<CurveLoop> result = makePolygonLoop({{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {0, 1, 0}});
  // The bottom would move up to y = 1.5, past the top at y = 1. The loop is source and target at
  // once, and the failure leaves the target empty.
  EXPECT_EQ(offsetLoop(result, result.get(), {-1.5, 0, 0, 0}), ERR_NO_CURVE);  // turns it inside out
  EXPECT_FALSE(result);
  Owner<CurveLoop> const open = makePolygonLoop({{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {0, 1, 0}});
  // Three distances don't fit four curves.
  EXPECT_EQ(offsetLoop(result, open.get(), {0, 0, 0}), ERR_BAD_ARGUMENTS);
}

}
