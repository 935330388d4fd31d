/*
 * Tests how closed loops lie in a plane: against a face, as inside, outside or meeting its border,
 * and against a line, as the range of the line that they span. Squares in z = 0 serve as loops, so
 * a case needs little more than a low and a high coordinate.
 */
#include <gtest/gtest.h>

#include "gnodeutil/loops/CurveLoopAgainstFace.h"
#include "gnodeutil/loops/CurveLoopAgainstLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"

namespace {

Owner<CurveLoop> makeSquare(double low, double high) {
  return makePolygonLoop({{low, low, 0}, {high, low, 0}, {high, high, 0}, {low, high, 0}});
}

TEST(CurveLoopAgainstFaceTest, InsideOutsideOrMeeting) {
  // -1 is inside, 1 outside and 0 meeting. A square around the hole, {1, 3.5}, is inside, while
  // one within the hole or around the whole sheet is outside. {1, 2} only touches the corner (2,
  // 2) of the hole, which is enough for 0.
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({2, 2}, {3, 3})});
  struct {
    double low, high;
    int position;
  } const cases[] = {{1, 1.5, -1}, {1, 3.5, -1}, {2.2, 2.8, 1}, {5, 6, 1}, {-1, 9, 1}, {3.5, 6, 0}, {1, 2, 0}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    int position = 7;
    EXPECT_EQ(mockCheckFaceCurveLoopPosition(getFace(*sheet, 0), makeSquare(test.low, test.high).get(), position),
              ERR_SUCCESS);
    EXPECT_EQ(position, test.position);
  }
  int position = 7;
  CurveLoop const empty;
  EXPECT_EQ(mockCheckFaceCurveLoopPosition(getFace(*sheet, 0), &empty, position), ERR_BAD_ARGUMENTS);
  // A refused loop also gives 0, the value for meeting, so a caller must look at the error first.
  EXPECT_EQ(position, 0);
}

TEST(CurveLoopAgainstLineTest, TheStretchOnTheLine) {
  // The parameter on axis equals x. The range reaches 4 although the line ends at 1, so its ends
  // don't limit the search.
  GLine const axis(XYZ(0, 0.5, 0), XYZ(1, 0.5, 0)), beside(XYZ(0, 5, 0), XYZ(1, 5, 0));
  OwnerArr<CurveLoop> loops;
  loops.append(makeSquare(0, 1));
  loops.append(makePolygonLoop({{3, 0, 0}, {4, 0, 0}, {4, 1, 0}, {3, 1, 0}}));
  // This one lies above the axis and adds nothing to the range.
  loops.append(makeSquare(2, 3));
  bool intersects = false;
  std::pair<double, double> range;
  ASSERT_EQ(mockIntersectCurveLoopsAndRayInPlane(loops, &axis, intersects, &range), ERR_SUCCESS);
  EXPECT_TRUE(intersects);
  EXPECT_NEAR(range.first, 0, 1e-9);
  EXPECT_NEAR(range.second, 4, 1e-9);
  ASSERT_EQ(mockIntersectCurveLoopsAndRayInPlane(loops, &beside, intersects, &range), ERR_SUCCESS);
  EXPECT_FALSE(intersects);
  // Without a hit the earlier range is replaced by one whose low end exceeds its high end.
  EXPECT_EQ(range, std::make_pair(5e29, -5e29));
  ASSERT_EQ(mockIntersectCurveLoopAndRayInPlane(loops[1], &axis, intersects), ERR_SUCCESS);
  EXPECT_TRUE(intersects);
  loops.append(nullptr);
  EXPECT_EQ(mockIntersectCurveLoopsAndRayInPlane(loops, &axis, intersects), ERR_BAD_ARGUMENTS);
}

}
