// Curves on single patches, and the parameters of their points.
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "quilts/patches/QuiltPatch.h"
#include "surfaces/analytic/Plane.h"

namespace {

// The guess kinds tell findUvForPnt, for u and v separately, whether the number passed with them
// is binding.
constexpr auto NONE = QuiltPatch::GUESS_NONE, EXACT = QuiltPatch::GUESS_EXACT;
XYZ const APEX(1, 2, 3);

// The range of 9 either way holds the parameters that the first test maps onto the plane, such as
// -2 * 0.7 + 1 = -0.4 and 3 * 0.8 - 1 = 1.4.
Plane makeSeed() {
  Plane plane;
  plane.setEnvelope(Envelope(UV(-9, -9), UV(9, 9)));
  return plane;
}
Plane const seed = makeSeed();

// Compares the ends with the patch's own evaluation, in order, so a curve that runs backwards
// fails. Points between the ends are not looked at. The assertion leaves just this helper, and the
// calling test goes on.
void expectRun(QuiltPatch const& patch, GCurve const* curve, UV const& start, UV const& end) {
  ASSERT_NE(curve, nullptr);
  UV const ends[2] = {start, end};
  for (int i = 0; i < 2; ++i) {
    XYZ expected, pnt;
    int singulId;
    (void)patch.evaluateUVp(&seed, ends[i], expected, singulId, nullptr);
    curve->getEnd(i, pnt);
    EXPECT_TRUE(almostEqual(pnt, expected)) << i;
  }
}

TEST(QuiltPatchCurvesTest, CurvesFollowTheMapOfTheParameters) {
  struct {
    double coefU, coefV, shiftU, shiftV;
    // With uvFlipped the patch's u feeds the surface's v and the other way round. In the third
    // case patch v goes through coefU = -2, so flipsV is the one that is true.
    bool uvFlipped, flipsU, flipsV;
  } const cases[] = {{2, 3, 1, -1, false, false, false},
                     {-2, 3, 1, -1, false, true, false},
                     {-2, 3, 1, -1, true, false, true},
                     {2, -3, 0, 4, true, true, false}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    QuiltPatch patch;
    patch.setAsConstructed(&seed, nullptr, test.coefU, test.coefV, test.shiftU, test.shiftV, test.uvFlipped);
    Owner<GCurve> curve;
    bool isFlipped = false;
    // In the second case the surface parameter falls from -2 * 0.2 + 1 = 0.6 to -0.4, which
    // isFlipped tells, yet the curve still has to start at the patch's u = 0.2.
    EXPECT_EQ(patch.createIsoParametricCurve(curve, &seed, 0, 0.2, 0.7, 0.4, &isFlipped), ERR_SUCCESS);
    EXPECT_EQ(isFlipped, test.flipsU);
    expectRun(patch, curve.get(), {0.2, 0.4}, {0.7, 0.4});
    EXPECT_EQ(patch.createIsoParametricCurve(curve, &seed, 1, 0.2, 0.7, 0.4, &isFlipped), ERR_SUCCESS);
    EXPECT_EQ(isFlipped, test.flipsV);
    expectRun(patch, curve.get(), {0.4, 0.2}, {0.4, 0.7});
    // The line v = 2 u - 0.5, both ways, and lines along the axes, where the index is of no account.
    EXPECT_EQ(patch.createLinearParametricCurve(curve, &seed, 0, 0.6, 0.3, 4, -2, -1), ERR_SUCCESS);
    expectRun(patch, curve.get(), {0.6, 0.7}, {0.3, 0.1});
    // The range now belongs to v, so u = (v + 0.5) / 2 runs from 0.3 to 0.6.
    EXPECT_EQ(patch.createLinearParametricCurve(curve, &seed, 1, 0.1, 0.7, 4, -2, -1), ERR_SUCCESS);
    expectRun(patch, curve.get(), {0.3, 0.1}, {0.6, 0.7});
    // 2 v - 1 = 0 pins v to 0.5, so the range 0.1 to 0.7 is taken along u although the index says
    // v.
    EXPECT_EQ(patch.createLinearParametricCurve(curve, &seed, 1, 0.1, 0.7, 0, 2, -1), ERR_SUCCESS);
    expectRun(patch, curve.get(), {0.1, 0.5}, {0.7, 0.5});

    XYZ pnt;
    UV uv;
    int singulId;
    (void)patch.evaluateUVp(&seed, UV(0.3, 0.8), pnt, singulId, nullptr);
    EXPECT_EQ(patch.findUvForPnt(&seed, pnt, uv, nullptr, nullptr, 0.01, nullptr), ERR_SUCCESS);
    EXPECT_TRUE(vecAlmostEqual2d(uv, UV(0.3, 0.8)));
    // The point lies at v = 0.8, so an exact v of 0.7 cannot be met, and the search has to fail
    // rather than correct the caller's value.
    EXPECT_EQ(patch.findUvForPnt(&seed, pnt, uv, nullptr, NONE, 0, EXACT, 0.7, nullptr, 0.01, nullptr), ERR_FAILURE);
  }
}

TEST(QuiltPatchCurvesTest, BeltsAreCutToTheirRange) {
  QuiltPatch belt;
  // The belt moves one unit of x per unit of its parameter, with the apex at 2 and the far end at
  // 4.
  belt.setAsPointWithBeltOnly(APEX, XYZ(1, 0, 0), 0, /*varIdx=*/0, /*constValue=*/0.7, 2, 4);
  struct {
    int varIdx;
    double t0, t1;
    double ends[2];  // from the apex
    // The distance is t - 2 after t is cut to 2..4: the range 3 to 5 ends at 4, hence 2 from the
    // apex, with one report for the cut. A range given backwards is no error.
    int numReports;
  } const cases[] = {{0, 2, 3, {0, 1}, 0}, {0, 4, 3, {2, 1}, 0}, {0, 1, 3, {0, 1}, 1}, {0, 3, 5, {1, 2}, 1}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    DbgReportCapture const reports;
    Owner<GCurve> curve;
    EXPECT_EQ(belt.createIsoParametricCurve(curve, &seed, test.varIdx, test.t0, test.t1, 0.7, nullptr), ERR_SUCCESS);
    EXPECT_EQ(reports.get().size(), test.numReports);
    for (int end = 0; end < 2; ++end) {
      XYZ pnt;
      curve->getEnd(end, pnt);
      EXPECT_TRUE(almostEqual(pnt, APEX + XYZ(test.ends[end], 0, 0)));
    }
  }
  Owner<GCurve> none;
  // Across the belt there is nothing to draw. Success then comes with an empty owner, so a caller
  // has to check the curve as well as the error.
  EXPECT_EQ(belt.createIsoParametricCurve(none, &seed, 1, 0, 1, 3, nullptr), ERR_SUCCESS);
  EXPECT_FALSE(none);

  UV uv;
  // One unit from the apex along the belt is u = 2 + 1, and v is the belt's constant value.
  EXPECT_EQ(belt.findUvForPnt(&seed, APEX + XYZ(1, 0, 0), uv, nullptr, nullptr, 0.01, nullptr), ERR_SUCCESS);
  EXPECT_TRUE(vecAlmostEqual2d(uv, UV(3, 0.7)));
  EXPECT_EQ(belt.findUvForPnt(&seed, APEX + XYZ(1, 1, 0), uv, nullptr, nullptr, 0.01, nullptr), ERR_FAR_POINT);
}

// Every parameter along a singular line gives the same point.
TEST(QuiltPatchCurvesTest, SingularPointsTakeTheirParameterFromTheCaller) {
  QuiltPatch patch;
  patch.setAsSeed();
  // The line v = 0.25 collapses to this point. The plane has the same point at (5, 5), but the
  // singularity takes precedence below.
  patch.addSingularity(QuiltPatchSingularity(/*varyingIdx=*/0, 0, 0.25, XYZ(5, 5, 0)));
  UV uv;
  XYZ foot;
  EXPECT_EQ(patch.findUvForPnt(&seed, XYZ(5, 5, 0), uv, foot, EXACT, 0.6, NONE, 0, nullptr, 0.01, nullptr),
            ERR_SINGULAR);
  EXPECT_EQ(uv, UV(0.6, 0.25));
  EXPECT_EQ(foot, XYZ(5, 5, 0));
  // Here the caller fixes v, which the singular line gives anyway, and u stays open.
  EXPECT_EQ(patch.findUvForPnt(&seed, XYZ(5, 5, 0), uv, foot, NONE, 0, EXACT, 0.25, nullptr, 0.01, nullptr),
            ERR_FAILURE);
  // A patch that is one point settles neither parameter, and the call below supplies none.
  patch.setAsPointSingularity(0, APEX);
  EXPECT_EQ(patch.findUvForPnt(&seed, APEX, uv, foot, nullptr, 0.01, nullptr), ERR_FAILURE);
}

}
