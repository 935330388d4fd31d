/*
 * Tests two queries on the faces of sample solids: where a curve runs over a face, as intervals of
 * the curve's parameter, and which loops the edges of a face form. The sheets lie flat in z = 0,
 * so the expected parameters and lengths follow from plain coordinates. Both queries return an
 * error code and fill an array of the caller, so the tests assert success before they read it.
 */
#include "gnodeutil/faces/FaceOverlapOfCurve.h"

#include <gtest/gtest.h>

#include "curves/loops/CurveLoop.h"
#include "gnodeutil/faces/CurveLoopsOfFace.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"

namespace {

TEST(FaceOverlapOfCurveTest, FromTheFirstToTheLastPlaceOnTheFace) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {2, 1}), makeHole({0.5, 0.25}, {1, 0.75})});
  // The parameter is the distance from the start. On across x = -1 + t, so the sheet from x = 0 to
  // 2 gives {1, 3}, and the hole in between doesn't split it.
  GLine const across(XYZ(-1, 0.5, 0), XYZ(4, 0.5, 0)), inside(XYZ(0.25, 0.5, 0), XYZ(1.5, 0.5, 0)),
      entering(XYZ(-1, 0.5, 0), XYZ(0.25, 0.5, 0)), leaving(XYZ(1.5, 0.5, 0), XYZ(4, 0.5, 0)),
      passing(XYZ(-1, 3, 0), XYZ(4, 3, 0)), above(XYZ(0.25, 0.5, 1), XYZ(1.5, 0.5, 1));
  // Without its bounds the copy goes on to the far side of the sheet: {1, 3} instead of {1, 1.25}.
  Owner<GCurve> const endless = entering.copy();
  endless->unBoundCurve();
  struct {
    GCurve const& curve;
    std::vector<UV> intervals;
  } const cases[] = {{across, {{1, 3}}},
                     {inside, {{0, 1.25}}},
                     {entering, {{1, 1.25}}},
                     {leaving, {{0, 0.5}}},
                     {*endless, {{1, 3}}},
                     {passing, {}},
                     {above, {}}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Arr<double[2]> intervals;
    // A stale entry shows that the call replaces the contents, also where it finds nothing.
    intervals.append(UV(7, 8));
    ASSERT_EQ(findFaceOverlappingIntervalsForCurve(getFace(*sheet, 0), &test.curve, intervals), ERR_SUCCESS);
    ASSERT_EQ(intervals.size(), int(test.intervals.size()));
    for (int i = 0; i < intervals.size(); ++i)
      for (int end = 0; end < 2; ++end) EXPECT_NEAR(intervals[i][end], test.intervals[i][end], 1e-9);
  }
}

TEST(CurveLoopsOfFaceTest, OuterLoopsInTheirOrder) {
  Owner<Geometry> const sheet =
      makeSheet({makeRectangle({5, 0}, {6, 1}), makeHole({5.2, 0.2}, {5.8, 0.8}), makeRectangle({0, 0}, {2, 1})});
  OwnerArr<CurveLoop> loops;
  ASSERT_EQ(collectCurveLoopsOfFaceEdges(getFace(*sheet, 0), loops), ERR_SUCCESS);
  // The loop of the hole, 2.4 long, is left out.
  ASSERT_EQ(loops.size(), 2);
  EXPECT_NEAR(loops[0]->exactLengthSlowlyComputed(), 4, 1e-9);
  EXPECT_NEAR(loops[1]->exactLengthSlowlyComputed(), 6, 1e-9);
  EXPECT_EQ(collectCurveLoopsOfFaceEdges(nullptr, loops), ERR_BAD_ARGUMENTS);
}

// Both edges of a cap run along its loop, the one the other way on the side of the cap's neighbour.
TEST(CurveLoopsOfFaceTest, RoundCapsRunAsTheirLoops) {
  Owner<Geometry> const cylinder = makeCylinder();
  for (int i : {0, 1, 2, 3}) {
    Face const* const face = getFace(*cylinder, i);
    if (!face->isPlanar()) continue;
    OwnerArr<CurveLoop> loops;
    ASSERT_EQ(collectCurveLoopsOfFaceEdges(face, loops), ERR_SUCCESS);
    loops[0]->updateOpenStatus(TessEpsCntrl());
    XYZ normal;
    // A planar face has one normal, so the parameters don't matter.
    face->evaluate(UV(), nullptr, nullptr, nullptr, normal);
    EXPECT_TRUE(loops[0]->isCCW(normal, TessEpsCntrl())) << i;
  }
}

}
