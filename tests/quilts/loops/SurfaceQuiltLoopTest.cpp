/*
 * Exercises loops made of curves on quilt patches: joining, reversing, copying intervals,
 * evaluating and projecting points, and crossing one loop with another. A place on a loop is a
 * curve index with a parameter, either normalised to 0..1 or raw; for the straight lines used here
 * the raw one is the distance from the start of the line. An interval runs forward from its start
 * to its end, so on a closed loop it may pass the seam. Most tests use a triangle with sides 3, 4
 * and 5 or an open U crossed by a ray.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "quilts/SampleQuilt.h"
#include "quilts/curves/QuiltPatchCurve.h"
#include "quilts/loops/SampleLoops.h"

namespace {

constexpr int ANY = QuiltPatchCurve::ANY_PATCH;

// Checks that the curves lead through the given points in order. Each inner point is compared as
// the end of one curve and as the start of the next, so gaps and reversed curves both show. No
// curves at all match a list of one point.
template <class Curves>
void expectPath(Curves const& curves, std::initializer_list<XYZ> pnts) {
  ASSERT_EQ(curves.size() + 1, static_cast<int>(pnts.size()));
  for (int i = 0; i < curves.size(); ++i) {
    auto const& curve = dynamic_cast<GCurve const&>(*curves[i]);
    EXPECT_TRUE(almostEqual(getEnd(curve, 0), pnts.begin()[i])) << i;
    EXPECT_TRUE(almostEqual(getEnd(curve, 1), pnts.begin()[i + 1])) << i;
  }
}

// The sides are 3, 4 and 5 long, which are also the upper ends of their raw parameters. They lie
// on patches (0, 0), (1, 0) and (2, 0).
SurfaceQuiltLoop makeTriangle() { return makeLoop({{0, 0, 0}, {3, 0, 0}, {3, 4, 0}, {0, 0, 0}}, /*open=*/false, 0); }

TEST(SurfaceQuiltLoopTest, PartsAreJoinedWhenTheyMeet) {
  SurfaceQuiltLoop before = makeLoop({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, true, 4);
  SurfaceQuiltLoop after = makeLoop({{2, 1, 0}, {2, 2, 0}}, true, 8);
  // The first list starts 0.001 away from the end of `before`, which is already too far to join;
  // the second fits both neighbours exactly.
  OwnerArr<GCurve> apart = makeLines({{1, 1.001, 0}, {2, 1, 0}}), middle = makeLines({{1, 1, 0}, {2, 1, 0}}), none;
  SurfaceQuiltLoop joined;
  EXPECT_FALSE(joined.isOpen());
  EXPECT_EQ(joined.set(&before, none, &after, true, nullptr), ERR_FAILURE);
  EXPECT_EQ(joined.set(&before, apart, &after, true, nullptr), ERR_FAILURE);
  // A failed join must not take curves from its inputs, as they are used again right below.
  expectPath(before.getCurves(), {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
  EXPECT_EQ(joined.set(&before, middle, &after, true, nullptr), ERR_SUCCESS);
  expectPath(joined.getCurves(), {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {2, 1, 0}, {2, 2, 0}});
  // On success the curves move into the joined loop and the inputs are left empty.
  EXPECT_TRUE(before.getCurves().empty() && after.getCurves().empty());

  joined.flip();
  expectPath(joined.getCurves(), {{2, 2, 0}, {2, 1, 0}, {1, 1, 0}, {1, 0, 0}, {0, 0, 0}});
  // Patch indices are reversed along with the curves. The middle line was given without a patch
  // and therefore has -1.
  int const patches[] = {8, -1, 5, 4};
  for (int i = 0; i < 4; ++i) EXPECT_EQ(joined.getLoopPatchIdxs()[i].first, patches[i]);
}

TEST(SurfaceQuiltLoopTest, ChainsBecomeLoops) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::quiltUnitSquare();
  OwnerArr<QuiltPatchCurve> chain;
  EXPECT_EQ(quilt->createLinearParametricPolyCurve(chain, 0, -1, 2, 1, -1, 0, true, nullptr), ERR_SUCCESS);
  SurfaceQuiltLoop loop;
  EXPECT_EQ(quilt->convertPatchCurvesToQuiltLoop(chain, loop), ERR_SUCCESS);
  EXPECT_TRUE(loop.isOpen());
  // The diagonal is split wherever it passes a grid line, also at (0.5, 0.5) within the seed. The
  // two seed pieces stay separate curves, both marked (-1, -1).
  expectPath(loop.getCurves(), {{-1, -1, 0}, {0, 0, 0}, {0.5, 0.5, 0}, {1, 1, 0}, {2, 2, 0}});
  std::pair<int, int> const patches[] = {{0, 0}, {-1, -1}, {-1, -1}, {2, 3}};
  for (int i = 0; i < 4; ++i) EXPECT_EQ(loop.getLoopPatchIdxs()[i], patches[i]);
  EXPECT_EQ(quilt->convertPatchCurvesToQuiltLoop(chain, loop), ERR_BAD_ARGUMENTS);  // the curves are gone
}

TEST(SurfaceQuiltLoopTest, IntervalsAreCopied) {
  SurfaceQuiltLoop const triangle = makeTriangle();
  // The second interval passes the seam from curve 2 to curve 0. In the third the start lies
  // behind the end on the same curve, so it runs all the way around and curve 1 occurs twice, once
  // for each part. Equal places give an empty interval, not a full round.
  struct {
    PolycurveParam start, end;
    std::initializer_list<XYZ> path;
    std::initializer_list<int> origIdxs;
  } const cases[] = {
      {{1, 1}, {1, 3}, {{3, 1, 0}, {3, 3, 0}}, {1}},
      {{2, 2.5}, {0, 2}, {{1.5, 2, 0}, {0, 0, 0}, {2, 0, 0}}, {2, 0}},
      {{1, 3}, {1, 1}, {{3, 3, 0}, {3, 4, 0}, {0, 0, 0}, {3, 0, 0}, {3, 1, 0}}, {1, 2, 0, 1}},
      {{1, 1}, {1, 1}, {{}}, {}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    OwnerArr<GCurve> curves;
    EXPECT_EQ(triangle.copyInterval(/*normalized=*/false, test.start, test.end, nullptr, &curves), ERR_SUCCESS);
    expectPath(curves, test.path);

    SurfaceQuiltLoop::PolycurveForPartitioning polycurve;
    EXPECT_EQ(triangle.makeOpenedPolycurveForInterval(test.start, test.end, polycurve), ERR_SUCCESS);
    ASSERT_EQ(polycurve.getOrigIdxs().size(), static_cast<int>(test.origIdxs.size()));
    for (int i = 0; i < polycurve.getOrigIdxs().size(); ++i)
      EXPECT_EQ(polycurve.getOrigIdxs()[i], test.origIdxs.begin()[i]);
    if (polycurve.getCurves().empty()) continue;
    // The opened polycurve has parameters of its own, and both of its ends must lead back to the
    // loop. In the third case the far end is its fourth curve, which maps to curve 1 of the
    // triangle at 1 of 4, normalised 0.25, the point (3, 1, 0).
    for (int end = 0; end < 2; ++end) {
      PolycurveParam place;
      XYZ pnt;
      EXPECT_EQ(polycurve.findNormalLoopParam(polycurve.getEndParam(end), place), ERR_SUCCESS);
      EXPECT_EQ(triangle.evaluate(/*normalized=*/true, place, pnt), ERR_SUCCESS);
      EXPECT_TRUE(almostEqual(pnt, end == 0 ? *test.path.begin() : test.path.end()[-1]));
    }
  }
  EXPECT_EQ(triangle.copyInterval(false, {0, 0}, {3, 0}, nullptr, nullptr), ERR_BAD_ARGUMENTS);
}

TEST(SurfaceQuiltLoopTest, PointsAreEvaluatedWithTheirQuiltParameters) {
  Owner<SurfaceQuilt> const quilt = SampleQuilt::quiltUnitSquare();
  SurfaceQuiltLoop loop;
  OwnerArr<QuiltPatchCurve> chain;
  (void)quilt->createLinearParametricPolyCurve(chain, 0, -1, 2, 1, -1, 0, true, nullptr);
  (void)quilt->convertPatchCurvesToQuiltLoop(chain, loop);
  XYZ pnt;
  UV uv;
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(loop.evaluateWithUv(true, {i, 0.5}, pnt, uv, quilt.get(), false, 0.001, nullptr), ERR_SUCCESS);
    // On this flat quilt u and v equal x and y, so the point itself serves as the expected
    // parameter pair.
    EXPECT_LT(vecDist2d(uv, pnt), 1e-6);
    // The same search with a raw parameter, at another place than the middle used above.
    PolycurveParam const raw(i, loop.getCurves()[i]->rawParam(0.25));
    EXPECT_EQ(loop.findQuiltUVforPointOnLoop(quilt.get(), raw, uv, 0.001, nullptr, nullptr), ERR_SUCCESS);
    (void)loop.evaluate(false, raw, pnt);
    EXPECT_LT(vecDist2d(uv, pnt), 1e-6);
  }
  // A parameter beyond the end by rounding is accepted and gives the end point, here the origin.
  // One that is clearly outside gets its own error, different from that for a curve index that
  // does not exist.
  EXPECT_EQ(loop.evaluate(true, {0, 1 + 5e-10}, pnt), ERR_SUCCESS);
  EXPECT_TRUE(almostEqual(pnt, XYZ()));
  EXPECT_EQ(loop.evaluate(true, {0, 1.01}, pnt), ERR_OUTSIDE);
  EXPECT_EQ(loop.evaluate(true, {4, 0}, pnt), ERR_BAD_ARGUMENTS);

  (void)loop.getCurvesFW()[3]->move(XYZ(0, 0, 0.1));
  // The curve was lifted by 0.1 off the flat quilt, far more than the 0.001 allowed between a
  // point and the surface.
  EXPECT_EQ(loop.evaluateWithUv(true, {3, 0.5}, pnt, uv, quilt.get(), false, 0.001, nullptr), ERR_FAR_POINT);
  SampleQuilt::unset(*quilt);
  // Curve 1 was not moved, so this error comes from the quilt that has been unset.
  EXPECT_EQ(loop.evaluateWithUv(true, {1, 0.5}, pnt, uv, quilt.get(), false, 0.001, nullptr), ERR_BAD_ARGUMENTS);
}

TEST(SurfaceQuiltLoopTest, PointsAreProjectedOntoTheCurvesOfAPatch) {
  SurfaceQuiltLoop const triangle = makeTriangle();
  // For the first point the distance to the sloping side is |4 * 1 - 3 * 0.5| / 5 = 0.5, the same
  // as to the bottom one, and the later curve is the one reported. No curve lies on patch 7.
  struct {
    XYZ pnt;
    int patch;
    Err err;
    int curve;
    double dist;
  } const cases[] = {
      {{1, 0.5, 0}, ANY, ERR_SUCCESS, 2, 0.5},  // 0.5 from curve 0 and from curve 2
      {{2, 0.25, 0}, ANY, ERR_SUCCESS, 0, 0.25},
      {{2, 0.25, 0}, 7, ERR_NONE_FOUND, -1, 0},
      {{2, 0.25, 0}, -2, ERR_BAD_ARGUMENTS, -1, -1},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    XYZ foot;
    PolycurveParam param;
    // The negative start value shows whether the call wrote a distance: it sets 0 when no curve
    // qualifies but leaves the variable alone when the arguments are bad.
    double dist = -1;
    EXPECT_EQ(triangle.projectPointOnLoop(test.pnt, foot, param, &dist, test.patch, test.patch, nullptr), test.err);
    EXPECT_EQ(param.curve, test.curve);
    EXPECT_NEAR(dist, test.dist, 1e-9);
  }
}

TEST(SurfaceQuiltLoopTest, LoopsAreSampledAndDivided) {
  SurfaceQuiltLoop const triangle = makeTriangle();
  PolycurveParam closest;
  double dist;
  // Only sampled places are compared, so the result is near the true foot at (3, 2, 0) and the
  // tolerances are wide.
  EXPECT_EQ(triangle.bruteForceFindClosestPoint(XYZ(3.5, 2, 0), 101, closest, dist), ERR_SUCCESS);
  EXPECT_EQ(closest.curve, 1);
  EXPECT_NEAR(closest.param, 2, 0.05);
  EXPECT_NEAR(dist, 0.5, 0.01);

  // The first interval is 3 + 4 = 7 long, so its middle at 3.5 lies 0.5 into curve 1. The second
  // has 1 left on curve 2 and 2 more on curve 0; its middle at 1.5 lies past the seam, 0.5 into
  // curve 0.
  struct {
    PolycurveParam start, end, middle;
  } const cases[] = {{{0, 0}, {1, 4}, {1, 0.5}}, {{2, 4}, {0, 2}, {0, 0.5}}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Arr<PolycurveParam> places;
    EXPECT_EQ(triangle.equipartitionInParametricSpace(test.start, test.end, 2, places), ERR_SUCCESS);
    ASSERT_EQ(places.size(), 3);
    EXPECT_EQ(places[1].curve, test.middle.curve);
    EXPECT_NEAR(places[1].param, test.middle.param, 1e-9);
  }
}

// An interval that is one place, of the loop, of the ray or of both.
TEST(SurfaceQuiltLoopTest, SinglePlacesMeetWhatTheyLieOn) {
  SurfaceQuiltLoop const triangle = makeTriangle(), ray = makeLoop({{1, -1, 0}, {1, 1, 0}}, /*open=*/true);
  // Loop and ray cross at (1, 0, 0), which is raw parameter 1 on both. Any other single place,
  // such as 0.5 on the ray or 2 on the loop, misses the crossing even though the other interval
  // may contain it.
  struct {
    PolycurveParam start, end, rayStart, rayEnd;
    bool meets;
  } const cases[] = {
      {{0, 0}, {0, 3}, {0, 1}, {0, 1}, true}, {{0, 0}, {0, 3}, {0, 0.5}, {0, 0.5}, false},
      {{0, 1}, {0, 1}, {0, 0}, {0, 2}, true}, {{0, 2}, {0, 2}, {0, 0}, {0, 2}, false},
      {{0, 1}, {0, 1}, {0, 1}, {0, 1}, true}, {{0, 1}, {0, 1}, {0, 2}, {0, 2}, false},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    SurfaceQuiltLoop::TwoLoopInterStatus status;
    XYZ pnt;
    PolycurveParam entryOnLoop, entryOnRay, exitOnRay;
    EXPECT_EQ(triangle.intersectIntervalWithRay(/*normalized=*/false, test.start, test.end, &ray,
                                                /*rayNormalized=*/false, test.rayStart, test.rayEnd,
                                                /*rayForward=*/true, status, pnt, entryOnLoop, entryOnRay, exitOnRay,
                                                /*mode=*/true, 0.01),
              ERR_SUCCESS);
    EXPECT_EQ(status, test.meets ? SurfaceQuiltLoop::EntryOnly : SurfaceQuiltLoop::NoIntersection);
    // A single crossing has no exit, which is marked by curve -1.
    EXPECT_EQ(exitOnRay.curve, -1);
    EXPECT_EQ(entryOnLoop.curve, test.meets ? 0 : -1);
    if (!test.meets) continue;
    EXPECT_NEAR(entryOnLoop.param, 1, 1e-3);
    EXPECT_NEAR(entryOnRay.param, 1, 1e-3);
    EXPECT_LT(vecDist(pnt, XYZ(1, 0, 0)), 1e-3);
  }
}

TEST(SurfaceQuiltLoopTest, Dumps) {
  SurfaceQuiltLoop const triangle = makeTriangle(), ray = makeLoop({{1, -1, 0}, {1, 1, 0}}, /*open=*/true);
  Owner<SurfaceQuilt> const quilt = SampleQuilt::quiltUnitSquare();
  SurfaceQuiltLoop::PolycurveForPartitioning polycurve;
  ASSERT_EQ(triangle.makeOpenedPolycurveForInterval({1, 3}, {1, 1}, polycurve), ERR_SUCCESS);
  AString text;
  {
    // The context goes out of scope before the text is read.
    ADumpContext context(&text);
    SurfaceQuiltLoop::dumpCurveCurveIntersections(context, &triangle, &ray);
    triangle.dump(context, quilt.get(), /*full=*/true);
    polycurve.dump(context, /*full=*/false);
  }
  // Intersections are shown with normalised parameters: 1 of 3 is 0.333 and 1 of 2 is 0.500. The
  // interval is given in the polycurve's own indices, so its end on curve 3 belongs to curve 1 of
  // the triangle. The order of these lines is not checked.
  for (char const* const line :
       {"SurfaceQuiltLoop : open=0 with 3 curves\n", "   0 x 0 intersection - code=", ", 1 intersections\n",
        "      0) params 0.333 and 0.500 at <1.00 0.00 0.00>\n", "end 0 - uv=<0.0000, 0.0000>,  ",
        "PolycurveForPartitioning with 4 curves. Interval <0, 3.00> <3, 1.00> with copied cirves=1\n",
        "   3) origIdx=1 "})
    EXPECT_NE(std::string(text.c_str()).find(line), std::string::npos) << line << text.c_str();
}

using Crossings = Arr<std::pair<PolycurveParam, PolycurveParam>>;

// Where nothing is found, curve -1 with parameter 0 is expected.
void expectPlace(PolycurveParam const& place, int curve, double param) {
  EXPECT_EQ(place.curve, curve);
  EXPECT_NEAR(place.param, param, 1e-4);
}

// An open U and a ray from left to right through both its arms.
struct LoopCrossingsTest : testing::Test {
  // The ray crosses the left arm at x = 0, which is 1 along the ray, and the right arm at x = 1,
  // which is 2 along it. Both crossings lie halfway along their arm.
  SurfaceQuiltLoop const u = makeLoop({{0, 1, 0}, {0, 0, 0}, {1, 0, 0}, {1, 1, 0}}, /*open=*/true);
  SurfaceQuiltLoop const ray = makeLoop({{-1, 0.5, 0}, {2, 0.5, 0}}, /*open=*/true);
  PolycurveParam const start{0, 0}, end{2, 1}, rayEnd{0, 3};
};

TEST_F(LoopCrossingsTest, AllAreFoundOnce) {
  Crossings found;
  EXPECT_EQ(u.findIntersectionsWith(false, &ray, found), ERR_SUCCESS);
  ASSERT_EQ(found.size(), 2);
  expectPlace(found[0].first, 0, 0.5);
  expectPlace(found[0].second, 0, 1);
  expectPlace(found[1].first, 2, 0.5);
  expectPlace(found[1].second, 0, 2);

  // Passes through (0, 0, 0), where curves 0 and 1 meet. Both contain the point, but it is listed
  // once, as the end of the earlier curve.
  SurfaceQuiltLoop const throughCorner = makeLoop({{-1, 1, 0}, {1, -1, 0}}, true);
  EXPECT_EQ(u.findIntersectionsWith(true, &throughCorner, found), ERR_SUCCESS);
  ASSERT_EQ(found.size(), 1);
  expectPlace(found[0].first, 0, 1);
  // Both ends of an open chain count.
  SurfaceQuiltLoop const overTheTop = makeLoop({{-1, 1, 0}, {2, 1, 0}}, true);
  EXPECT_EQ(u.findIntersectionsWith(true, &overTheTop, found), ERR_SUCCESS);
  EXPECT_EQ(found.size(), 2);
  EXPECT_EQ(u.findIntersectionsWith(true, &(SurfaceQuiltLoop const&)makeLoop({{-1, 1, 0}, {2, 1, 0}}, true, 5), found),
            ERR_SUCCESS);
  EXPECT_TRUE(found.empty());  // on another patch
}

TEST_F(LoopCrossingsTest, TheFirstPlaceOfAPointDependsOnTheWalk) {
  SurfaceQuiltLoop const triangle = makeTriangle();
  // A corner belongs to two curves, and the one reached first is named: (3, 0, 0) is the end of
  // side 0 when walking forward and the start of side 1 when walking back. A point 0.00004 past
  // the end of the interval still counts, one 0.0002 past it does not. Not finding a point is no
  // error. Equal start and end mean a single place, which has its own return code whether or not
  // the point matches.
  struct {
    PolycurveParam start, end;
    bool forward;
    XYZ pnt;
    Err err;
    PolycurveParam found;
  } const cases[] = {
      {{0, 0}, {2, 5}, true, {3, 0, 0}, ERR_SUCCESS, {0, 3}},
      {{0, 0}, {2, 5}, false, {3, 0, 0}, ERR_SUCCESS, {1, 0}},
      {{0, 0}, {0, 2}, true, {2.00004, 0, 0}, ERR_SUCCESS, {0, 2}},
      {{0, 0}, {0, 2}, true, {2.0002, 0, 0}, ERR_SUCCESS, {-1, 0}},
      {{0, 2}, {0, 1}, true, {0.5, 0, 0}, ERR_SUCCESS, {0, 0.5}},  // all around
      {{0, 2}, {0, 2}, true, {2, 0, 0}, ERR_SINGULAR, {0, 2}},
      {{0, 2}, {0, 2}, true, {1, 0, 0}, ERR_SINGULAR, {-1, 0}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    PolycurveParam found;
    EXPECT_EQ(triangle.findFirstPntOn(false, test.start, test.end, test.forward, test.pnt, found, ANY, ANY, true, 0.01),
              test.err);
    expectPlace(found, test.found.curve, test.found.param);
  }
}

TEST_F(LoopCrossingsTest, EachIntervalHasItsOwnFirstCrossing) {
  // Status 1 means that both walks meet the same crossing first, 2 that they meet different ones.
  // Walking the ray backwards, its first crossing is the one at 2 on the right arm, while the U
  // still begins with its left arm. When paired, the ray's place is taken from the crossing found
  // on the U instead, so the status returns to 1.
  struct {
    bool forward, rayForward, paired;
    int status;
    PolycurveParam onU, onRay;
  } const cases[] = {
      {true, true, false, 1, {0, 0.5}, {0, 1}},
      {true, false, false, 2, {0, 0.5}, {0, 2}},
      {true, false, true, 1, {0, 0.5}, {0, 1}},
      {false, true, false, 2, {2, 0.5}, {0, 1}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    int status;
    XYZ pntU, pntRay;
    PolycurveParam onU, onRay;
    EXPECT_EQ(SurfaceQuiltLoop::findFirstIntersections(false, &u, start, end, test.forward, &ray, {0, 0}, rayEnd,
                                                       test.rayForward, status, pntU, onU, pntRay, onRay, true,
                                                       test.paired, 0.001),
              ERR_SUCCESS);
    EXPECT_EQ(status, test.status);
    expectPlace(onU, test.onU.curve, test.onU.param);
    expectPlace(onRay, test.onRay.curve, test.onRay.param);
  }
}

TEST_F(LoopCrossingsTest, RaysAreClippedBeforeTheyLeave) {
  SurfaceQuiltLoop const bentRay = makeLoop({{-1, 0.5, 0}, {0.5, 0.5, 0}, {2, 0.5, 0}}, true);
  // The exit is drawn back from the second crossing by the tolerance: 2 - 0.01 = 1.99, or 1.01
  // when walking backwards. If that would pass the entry, as with 1.5, the exit falls halfway
  // between the crossings. On the bent ray, stepping back 0.6 from x = 1 ends at the joint at x =
  // 0.5, given as the end of curve 0. A ray that stops between the arms has only an entry.
  struct {
    SurfaceQuiltLoop const& ray;
    PolycurveParam rayEnd;
    bool forward;
    double tol;
    Err err;
    SurfaceQuiltLoop::TwoLoopInterStatus status;
    PolycurveParam entryOnLoop, entry, exit;
  } const cases[] = {
      {ray, {0, 3}, true, 0.01, ERR_SUCCESS, SurfaceQuiltLoop::EntryAndExit, {0, 0.5}, {0, 1}, {0, 1.99}},
      {ray, {0, 3}, false, 0.01, ERR_SUCCESS, SurfaceQuiltLoop::EntryAndExit, {2, 0.5}, {0, 2}, {0, 1.01}},
      {ray, {0, 3}, true, 1.5, ERR_SUCCESS, SurfaceQuiltLoop::EntryAndExit, {0, 0.5}, {0, 1}, {0, 1.5}},
      {ray, {0, 1.5}, true, 0.01, ERR_SUCCESS, SurfaceQuiltLoop::EntryOnly, {0, 0.5}, {0, 1}, {-1, 0}},
      {ray, {0, 0.5}, true, 0.01, ERR_SUCCESS, SurfaceQuiltLoop::NoIntersection, {-1, 0}, {-1, 0}, {-1, 0}},
      {bentRay, {1, 1.5}, true, 0.01, ERR_SUCCESS, SurfaceQuiltLoop::EntryAndExit, {0, 0.5}, {0, 1}, {1, 0.49}},
      {bentRay, {1, 1.5}, true, 0.6, ERR_SUCCESS, SurfaceQuiltLoop::EntryAndExit, {0, 0.5}, {0, 1}, {0, 1.5}},
      {ray, {0, 3}, true, 0.0005, ERR_BAD_ARGUMENTS, {}, {}, {}, {}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    SurfaceQuiltLoop::TwoLoopInterStatus status;
    XYZ pnt;
    PolycurveParam entryOnLoop, entry, exit;
    EXPECT_EQ(u.intersectIntervalWithRay(false, start, end, &test.ray, false, {0, 0}, test.rayEnd, test.forward, status,
                                         pnt, entryOnLoop, entry, exit, true, test.tol),
              test.err);
    // The outputs are not compared after an error, so the last row leaves them empty.
    if (test.err) continue;
    EXPECT_EQ(status, test.status);
    expectPlace(entryOnLoop, test.entryOnLoop.curve, test.entryOnLoop.param);
    expectPlace(entry, test.entry.curve, test.entry.param);
    expectPlace(exit, test.exit.curve, test.exit.param);
    // Walking forward the ray enters through the left arm at x = 0, backwards through the right
    // one at x = 1.
    if (status != SurfaceQuiltLoop::NoIntersection) EXPECT_TRUE(almostEqual(pnt, XYZ(test.forward ? 0 : 1, 0.5, 0)));
  }
}

}
