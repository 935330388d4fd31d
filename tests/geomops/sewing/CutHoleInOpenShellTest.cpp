/*
 * Cuts loops along a direction through open shells and checks which side of the loop goes. The
 * shells are a roof of two slopes, a half-cylinder vault and a half ball; results are judged by
 * area, validity or error code. With swapRemovedSide the part inside the loop is removed, without
 * it the part outside, though a face that the loop misses stays whole. Refused cuts of the roof
 * must leave its loop tags as they were.
 */
#include "geomops/sewing/CutHoleInOpenShell.h"

#include <gtest/gtest.h>

#include <cmath>

#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "geomops/sewing/SampleSewing.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleRevolutions.h"
#include "topology/geometry/FaceIter.h"
#include "topology/validation/GeomValidationOptions.h"

// Of the shell in plan; both of its faces slope by 45 degrees.
static double getPlanArea(Geometry& roof) {
  double area = 0;
  for (ActiveFaceIter it(&roof); !it.isDone(); it.increment()) area += it.data()->computeArea(/*allowNegative=*/false);
  // A slope of 45 degrees is sqrt(2) times as large as its plan, so two faces of 8 in plan sum to
  // 16 * sqrt(2) before the division.
  return area / std::sqrt(2);
}

static Owner<CurveLoop> makeRectangleLoop(UV const& low, UV const& high, bool isClockwise = false) {
  std::vector<XYZ> corners = {{low.u, low.v, 0}, {high.u, low.v, 0}, {high.u, high.v, 0}, {low.u, high.v, 0}};
  // Swapping the second and fourth corners reverses the loop but keeps its first corner: 0, 3, 2,
  // 1.
  if (isClockwise) std::swap(corners[1], corners[3]);
  return makePolygonLoop(corners);
}

TEST(CutHoleInOpenShell, cutsAwayOneSideOfTheLoop) {
  struct Case {
    char const* name;
    UV low, high;
    double area;  // inside the loop
  };
  for (Case const& c : {Case{"inside a face", {-0.5, 0}, {0.5, 2}, 2}, Case{"across the ridge", {0, 0}, {2, 1}, 2}}) {
    for (bool const looksDown : {false, true}) {
      for (bool const isClockwise : {false, true}) {
        for (bool const isHole : {false, true}) {
          SCOPED_TRACE(std::string(c.name) + (looksDown ? ", looks down" : "") + (isClockwise ? ", clockwise" : "") +
                       (isHole ? ", hole" : ""));
          Owner<Geometry> const roof = makeRoof();
          if (looksDown) roof->flipOrientation();
          Owner<CurveLoop> const loop = makeRectangleLoop(c.low, c.high, isClockwise);
          XYZ dir(0, 0, 1);
          ASSERT_EQ(cutHoleInOpenShellDeprecated(loop.get(), dir, roof.get(), /*requireSingleFace=*/false,
                                                 /*holeId=*/7, /*swapRemovedSide=*/isHole),
                    ERR_SUCCESS);
          // The loop that ends at u = 0.5 stays on one slope, the one that ends at 2 crosses the
          // ridge.
          bool const isWithinFace = c.high.u < 1;
          double const untouched = isWithinFace ? 8 : 0;  // the other slope
          // Inside a face, a hole leaves 16 - 2 = 14 and the opposite cut 2 + 8 = 10; across the
          // ridge the values are 14 and 2, as both slopes are trimmed.
          EXPECT_NEAR(getPlanArea(*roof), isHole ? 16 - c.area : c.area + untouched, 1e-6);
          EXPECT_TRUE(roof->validate(GVT_OPEN_SHELL));
        }
      }
    }
  }
}

TEST(CutHoleInOpenShell, aVaultMayLieOnEitherSideOfTheLoop) {
  for (double const height : {-0.5, 3.0}) {
    for (bool const isClockwise : {false, true}) {
      SCOPED_TRACE(testing::Message() << height << (isClockwise ? " clockwise" : ""));
      Owner<Geometry> const vault = makeCylinder(2, 5);
      // Counts down so that a removal does not shift the indices still to be used; face 0, half of
      // the cylinder's wall, is left.
      for (int i : {3, 2, 1}) vault->removeFace(getFace(*vault, i), /*makeInactive=*/false);
      std::vector<XYZ> corners = {{-1, height, 1}, {1, height, 1}, {1, height, 4}, {-1, height, 4}};
      if (isClockwise) std::swap(corners[1], corners[3]);
      XYZ dir(0, 1, 0);
      EXPECT_EQ(cutHoleInOpenShellDeprecated(makePolygonLoop(corners).get(), dir, vault.get(),
                                             /*requireSingleFace=*/true, /*holeId=*/7, /*swapRemovedSide=*/true),
                ERR_SUCCESS);
      // The half wall has an area of PI * 2 * 5. From x = -1 to 1 a radius of 2 spans 60 degrees,
      // an arc of 2 * PI / 3, which times the loop's length of 3 along z gives the 2 * PI taken
      // away.
      EXPECT_NEAR(vault->computeTotalArea(), 10 * PI - 2 * PI, 1e-2);
      EXPECT_TRUE(vault->validate(GVT_OPEN_SHELL));
    }
  }
}

TEST(CutHoleInOpenShell, refusesCutsThatPartNoFace) {
  Owner<Geometry> const ball = makeSphere(8);
  Owner<Geometry> const half(
      ball->cutWithPlane(Plane(XYZ(0, 1, 0), XYZ()), CutWithPlaneOptions().setNoGeomGenerator(true)));
  ASSERT_TRUE(half);
  half->removeFace(getFace(*half, 0), /*makeInactive=*/false);  // the cut face
  XYZ dir(0, 0, 1);
  Owner<CurveLoop> const loop = makePolygonLoop({{2, 1.5, -4}, {6, 1.5, -4}, {6, 4, -4}, {2, 4, -4}});
  EXPECT_EQ(cutHoleInOpenShellDeprecated(loop.get(), dir, half.get(), /*requireSingleFace=*/false, /*holeId=*/7,
                                         /*swapRemovedSide=*/true),
            ERR_TOPOLOGY);
}

TEST(CutHoleInOpenShell, refusalsLeaveTheShellAlone) {
  struct Case {
    char const* name;
    UV low, high;
    bool requireSingleFace;
    Err err;
  };
  // The loop across the ridge fails only because a single face is required; the first test cuts it
  // with success. Over the eaves the cut fails either way, and the flag merely changes the error
  // code.
  for (Case const& c : {Case{"across the ridge", {0, 0}, {2, 1}, true, ERR_ON_BOUNDARY},
                        Case{"beside the roof", {5, 0}, {6, 1}, false, ERR_NO_TARGET},
                        Case{"beside the roof, for one face", {5, 0}, {6, 1}, true, ERR_NO_TARGET},
                        Case{"over the eaves", {2, 0}, {6, 1}, false, ERR_NO_TARGET},
                        Case{"over the eaves, for one face", {2, 0}, {6, 1}, true, ERR_ON_BOUNDARY},
                        Case{"across the whole roof, for one face", {-6, 0}, {6, 1}, true, ERR_ON_BOUNDARY}}) {
    Owner<Geometry> const roof = makeRoof();
    auto const before = getLoopTags(*roof);
    Owner<CurveLoop> const loop = makeRectangleLoop(c.low, c.high);
    XYZ dir(0, 0, 1);
    EXPECT_EQ(cutHoleInOpenShellDeprecated(loop.get(), dir, roof.get(), c.requireSingleFace, /*holeId=*/7,
                                           /*swapRemovedSide=*/true),
              c.err)
        << c.name;
    EXPECT_EQ(getLoopTags(*roof), before) << c.name;
  }
}
