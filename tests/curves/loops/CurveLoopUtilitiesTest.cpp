/*
 * Checks the helpers that work on whole loops: area with holes, position relative to a boundary,
 * merging and equality. Most loops are squares along the axes, so the expected areas and positions
 * follow from two coordinates. Error codes are expected where there is no loop, no area, an open
 * boundary or a zero normal.
 */
#include "curves/loops/CurveLoopUtilities.h"

#include <gtest/gtest.h>

#include "curves/loops/LoopSamples.h"
#include "surfaces/analytic/Plane.h"

namespace {

// Runs counterclockwise about Z_AXIS as long as low < high.
Owner<CurveLoop> makeSquareAt(double low, double high, double z = 0) {
  return makePolygon({XYZ(low, low, z), XYZ(high, low, z), XYZ(high, high, z), XYZ(low, high, z)});
}

TEST(CurveLoopUtilitiesTest, AreasLeaveOutHoles) {
  OwnerArr<CurveLoop> loops;
  double area = 0;
  EXPECT_EQ(CurveLoopUtilities::computeAreaOfCurveLoops(loops, &area), ERR_FAILURE);
  loops.append(makeSquareAt(0, 10));
  loops.append(makeSquareAt(4, 6));
  loops[1]->flip();
  // The outer square gives 100 and the hole, which runs the other way, takes off 4. Turning the
  // normal of the plane reverses the sense of both and must not change the result.
  for (XYZ const& normal : {Z_AXIS, -Z_AXIS}) {
    EXPECT_EQ(CurveLoopUtilities::computeAreaOfCurveLoops(loops, Plane(normal, XYZ()), &area), ERR_SUCCESS);
    EXPECT_NEAR(area, 96, 1e-9);
  }
  loops.clear();
  loops.append(makePolygon({XYZ(0, 0, 0), XYZ(1, 0, 0)}));  // there and back
  EXPECT_EQ(CurveLoopUtilities::computeAreaOfCurveLoops(loops, &area), ERR_FAILURE);
}

// A gap that the tolerance allows counts no more than elsewhere.
TEST(CurveLoopUtilitiesTest, AreasAreTheSameFarFromTheOriginOfThePlane) {
  // A sum of cross products about the plane's origin that left out the closing gap would be off by
  // half of 5000 * 4e-5, or 0.1, at the far place and by nothing at 0. The limit of 4 * GAP, or
  // 1.6e-4, tells the two apart.
  constexpr double GAP = 4e-5;
  for (double const at : {0.0, 5000.0}) {
    SCOPED_TRACE(at);
    OwnerArr<CurveLoop> loops;
    loops.append(
        makeChain({{at + 4 - GAP, at, 0}, {at, at, 0}, {at, at + 3, 0}, {at + 4, at + 3, 0}, {at + 4, at, 0}}));
    double area = 0;
    EXPECT_EQ(CurveLoopUtilities::computeAreaOfCurveLoops(loops, Plane(Z_AXIS, XYZ()), &area), ERR_SUCCESS);
    EXPECT_NEAR(area, 12, 4 * GAP);
  }
}

TEST(CurveLoopUtilitiesTest, LoopsLieInsideOrOutsideABoundary) {
  Owner<CurveLoop> const boundary = makeSquareAt(0, 10);
  Owner<CurveLoop> const open = makeChain({{1, 1, 7}, {2, 1, 7}, {2, 2, 7}});
  // Positions are judged along the normal, so loops at z = 3 and z = 7 count as inside a boundary
  // at z = 0.
  struct {
    Owner<CurveLoop> loop;
    CompareWithBoundaryResult position;
  } const cases[] = {{makeSquareAt(4, 6, 3), CWB_INSIDE},
                     {makeSquareAt(20, 22), CWB_OUTSIDE},
                     {makeSquareAt(8, 12), CWB_CROSSES},
                     {open->copy(/*keepTags=*/true), CWB_INSIDE}};
  CompareWithBoundaryResult position;
  for (auto const& test : cases) {
    EXPECT_EQ(
        CurveLoopUtilities::computeCurveLoopPositionWithBoundaryCurveLoop(*test.loop, *boundary, Z_AXIS, &position),
        ERR_SUCCESS);
    EXPECT_EQ(position, test.position);
  }
  // An open loop may be tested against a boundary but can't serve as one.
  EXPECT_EQ(CurveLoopUtilities::computeCurveLoopPositionWithBoundaryCurveLoop(*boundary, *open, Z_AXIS, &position),
            ERR_BAD_ARGUMENTS);
  EXPECT_EQ(CurveLoopUtilities::computeCurveLoopPositionWithBoundaryCurveLoop(*boundary, *boundary, XYZ(), &position),
            ERR_BAD_ARGUMENTS);
}

TEST(CurveLoopUtilitiesTest, LoopsAreMergedInOrder) {
  for (bool fromFirst : {false, true}) {
    Owner<CurveLoop> const from = makeChain({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
    Owner<CurveLoop> const to = makeChain({{1, 1, 0}, {0, 1, 0}, {0, 0, 0}});
    // Tags 3 and 4 let the merged order be read off. Each chain starts where the other ends, so
    // the result closes in either order.
    for (Owner<GCurve> const& curve : to->getCurves()) curve->setTag(curve->getTag() + 2);
    EXPECT_EQ(CurveLoopUtilities::mergeCurveLoopsInPlace(from.get(), to.get(), fromFirst), ERR_SUCCESS);
    EXPECT_EQ(getTags(*to), fromFirst ? (std::vector{1, 2, 3, 4}) : (std::vector{3, 4, 1, 2}));
    EXPECT_FALSE(to->isOpen());
    // Merging moves the curves out of the source, which stays behind as an empty, open loop.
    EXPECT_EQ(from->numCurves(), 0);
    EXPECT_TRUE(from->isOpen());
  }
}

TEST(CurveLoopUtilitiesTest, EqualLoopsHaveEqualCurves) {
  Owner<CurveLoop> const square = makeSquareAt(0, 1), same = makeSquareAt(0, 1), other = makeSquareAt(0, 1.001);
  EXPECT_TRUE(CurveLoopUtilities::curveLoopsAreEqual(square.get(), same.get()));
  EXPECT_FALSE(CurveLoopUtilities::curveLoopsAreEqual(square.get(), other.get()));
}

}
