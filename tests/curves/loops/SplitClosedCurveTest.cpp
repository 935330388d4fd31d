/*
 * Checks that splitIfClosedSingleCurveLoop cuts a lone circle into two halves that meet at half a
 * turn, and that it leaves other loops as they are. The circle comes with and without bounds, and
 * the halves get consecutive tags from a generator or -1 without one.
 */
#include <gtest/gtest.h>

#include "curves/loops/LoopSamples.h"
#include "curves/loops/SplitCurveTagGenerator.h"
#include "pictor/curves/analytic/GArc.h"

namespace {

GArc* makeCircle(int tag) { return new GArc(XYZ(), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), nullptr, tag); }

TEST(SplitClosedCurveTest, ACircleBecomesTwoHalves) {
  // Starts at 1 and not at 0, so the halves must follow the curve's own bounds: 1 to 1 + PI, then
  // on to 1 + TWO_PI.
  double const fullTurn[2] = {1, 1 + TWO_PI};
  for (bool isBound : {false, true}) {
    CurveLoop loop(/*open=*/false);
    loop.append(makeCircle(5));
    if (isBound) loop.first()->boundCurve(fullTurn);
    SplitCurveTagGenerator generator;
    ASSERT_EQ(loop.splitIfClosedSingleCurveLoop(isBound ? &generator : nullptr, /*allowDegenerate=*/false),
              ERR_SUCCESS);
    ASSERT_EQ(loop.numCurves(), 2);
    double const start = isBound ? fullTurn[0] : 0;
    for (int i : {0, 1}) {
      EXPECT_NEAR(loop.getCurves()[i]->getEndParam(0), start + i * PI, 1e-9);
      EXPECT_NEAR(loop.getCurves()[i]->getEndParam(1), start + (i + 1) * PI, 1e-9);
    }
    int const tags[2] = {loop.first()->getTag(), loop.last()->getTag()};
    if (isBound) {
      EXPECT_EQ(tags[1], tags[0] + 1);
    } else {
      // Without a generator the circle's own tag 5 is not passed on to the halves.
      EXPECT_EQ(tags[0], -1);
      EXPECT_EQ(tags[1], -1);
    }
  }
}

TEST(SplitClosedCurveTest, OtherLoopsStayAsTheyAre) {
  Owner<CurveLoop> const square = makeRectangle(1, 1);
  EXPECT_EQ(square->splitIfClosedSingleCurveLoop(nullptr, /*allowDegenerate=*/false), ERR_SUCCESS);
  EXPECT_EQ(square->numCurves(), 4);
  // A closed curve among others is refused, whereas the four plain lines were accepted as they
  // stood.
  square->append(makeCircle(5));
  EXPECT_EQ(square->splitIfClosedSingleCurveLoop(nullptr, /*allowDegenerate=*/false), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(square->numCurves(), 5);

  CurveLoop point(/*open=*/false);
  // A line from a point to itself is closed but has no halves, so allowDegenerate decides between
  // an error and leaving it whole.
  point.append(new GLine(XYZ(1, 1, 1), XYZ(1, 1, 1)));
  EXPECT_EQ(point.splitIfClosedSingleCurveLoop(nullptr, /*allowDegenerate=*/false), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(point.splitIfClosedSingleCurveLoop(nullptr, /*allowDegenerate=*/true), ERR_SUCCESS);
  EXPECT_EQ(point.numCurves(), 1);
}

}
