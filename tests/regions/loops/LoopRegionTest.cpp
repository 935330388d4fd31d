/*
 * Builds small regions by hand, changes them through LoopRegion and checks the order, direction,
 * area and classification of points that result. Most loops come from makeLoop and makeOutline: as
 * laid out they run clockwise and serve as outlines, and after reversed they serve as holes. The
 * expected values follow from the coordinates, with a hole's area counted as negative. Loops are
 * addressed by index, so what an index means depends on whether the outline has been put first by
 * then.
 */
#include "regions/loops/LoopRegion.h"

#include <gtest/gtest.h>

#include "MakeArr.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "regions/loops/LoopRegionIter.h"
#include "regions/loops/SampleLoops.h"

namespace {

// Turns a clockwise outline into a counterclockwise hole.
std::vector<UV> reversed(std::vector<UV> corners) { return {corners.rbegin(), corners.rend()}; }

// Points are tested with a tolerance of 0.01. Callers that expect an error ignore the state
// returned.
PntWithinState classify(LoopRegion const& region, double x, double y, Err expected = ERR_SUCCESS) {
  PntWithinState state;
  EXPECT_EQ(region.pntxyzWithinRegion({x, y, 0}, 0.01, state), expected);
  return state;
}

TEST(LoopRegionTest, PointsLieInsideTheOutlineAndOutsideHoles) {
  LoopRegion region;
  EXPECT_FALSE(region.isValid());
  classify(region, 0, 0, ERR_FAILURE);
  // The hole goes in before the outline, which is the wrong order.
  ASSERT_EQ(region.addLoop(makeLoop(reversed(makeOutline({1, 1}, {2, 2})))), ERR_SUCCESS);
  ASSERT_EQ(region.addLoop(makeLoop(makeOutline({0, 0}, {4, 4}))), ERR_SUCCESS);
  EXPECT_FALSE(region.isValid());  // and that verdict must not keep it from being put in order
  ASSERT_TRUE(region.validateAndNormalizeLoopOrder());
  EXPECT_NEAR(getArea(region), 15, 1e-9);

  EXPECT_EQ(classify(region, 3, 3), PNT_INSIDE);
  EXPECT_EQ(classify(region, 1.5, 1.5), PNT_OUTSIDE);
  // This is 0.005 above the hole's upper side at y = 2, so within the tolerance.
  EXPECT_EQ(classify(region, 1.5, 2.005), PNT_ON_BOUNDARY);
  EXPECT_EQ(classify(region, 5, 3), PNT_OUTSIDE);

  // Loop 1 is the hole now that the loops are in order. It moves to 2.5 to 3.5 in both directions
  // and takes (3, 3) with it.
  region.getLoopFW(1)->move(XYZ(1.5, 1.5, 0));
  EXPECT_TRUE(region.isValid());
  EXPECT_EQ(classify(region, 3, 3), PNT_OUTSIDE);
  // With both loops clockwise, classifying is refused.
  region.getLoopFW(1)->flip();
  classify(region, 3, 3, ERR_NOT_APPLICABLE);

  std::vector<uint8_t> stored;
  ASSERT_EQ(storeObject(&region, LoopRegion::s_GetARunTimeClass(), &stored), ERR_SUCCESS);
  void* loaded = nullptr;
  ASSERT_EQ(loadObject(stored, LoopRegion::s_GetARunTimeClass(), &loaded), ERR_SUCCESS);
  Owner<LoopRegion> const copy(static_cast<LoopRegion*>(loaded));
  // The flipped hole was stored as it was, so it has to be turned back. The point is inside now
  // because the hole has moved away from it.
  copy->getLoopFW(1)->flip();
  EXPECT_EQ(classify(*copy, 1.5, 1.5), PNT_INSIDE);
}

// Points at equal steps miss its corners, and rounding shifts those behind its seam.
TEST(LoopRegionTest, PolylineKeepsItsCorners) {
  GNurbSpline* const polyline =
      new GNurbSpline(1, /*rational=*/false, /*periodic=*/true,
                      makeArr<WPoint>({{0, 0, 0}, {0, 4, 0}, {4, 4, 0}, {4, 0, 0}, {0, 0, 0}}),
                      makeArr<double>({0, 0, 1, 2.1, 3.3, 4.6, 4.6}));
  // A full period of 4.6 that starts a third of the way from (4, 4) at 2.1 to (4, 0) at 3.3. The
  // corners (0, 4) and (4, 4) are then met at 1 + 4.6 = 5.6 and 2.1 + 4.6 = 6.7.
  polyline->boundCurve(2.5, 7.1);
  Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
  loop->append(polyline);
  LoopRegion region;
  ASSERT_EQ(region.addLoop(std::move(loop)), ERR_SUCCESS);
  EXPECT_EQ(classify(region, 0.1, 3.9), PNT_INSIDE);
  EXPECT_EQ(classify(region, 4, 3.9), PNT_ON_BOUNDARY);
  EXPECT_EQ(classify(region, 4.1, 3.9), PNT_OUTSIDE);
}

TEST(LoopRegionTest, TheOutlineComesFirst) {
  LoopRegion region;
  ASSERT_EQ(region.addLoop(makeLoop(reversed(makeOutline({1, 1}, {2, 2})))), ERR_SUCCESS);
  ASSERT_EQ(region.addLoop(makeLoop(makeOutline({0, 0}, {4, 4}))), ERR_SUCCESS);
  EXPECT_TRUE(region.forceCWfirst());
  EXPECT_FALSE(region.forceCWfirst());
  EXPECT_NEAR(getArea(region), 15, 1e-9);

  // The outline reached from 0 to 4 and now reaches from -1 to 3.
  region.getLoopFW(0)->move(XYZ(-1, 0, 0));
  region.calculateEnvelope();
  EXPECT_EQ(region.getEnvelope()[0][0], -1);
  EXPECT_EQ(region.getEnvelope()[1][0], 3);
}

TEST(LoopRegionTest, CurvesArePutOntoThePlane) {
  DbgReportCapture reports;
  Plane const above(XYZ(0, 0, 1), XYZ(0, 0, 1)), tilted(XYZ(1, 0, 1), XYZ(0, 0, 0));
  for (Plane const* plane : {&above, &tilted}) {
    LoopRegion region;
    ASSERT_EQ(region.addLoop(makeLoop(makeOutline({0, 0}, {2, 2}), *plane)), ERR_SUCCESS);
    for (LoopRegionCIter it(&region); !it.isRegionDone(); it.nextCurveInRegion()) {
      XYZ start;
      it.getCurve()->getEnd(0, start);
      EXPECT_NEAR(start.z, 0, 1e-9);
      // Tags start at 1 and indices at 0, so this shows that both the tags and the order survive.
      EXPECT_EQ(it.getCurve()->getTag(), it.getCurveIdx() + 1);
    }
  }
  EXPECT_GT(reports.count("Adding a non-planar curve to LoopRegion."), 0);
  LoopRegion region;
  EXPECT_EQ(region.addLoop(makeLoop({{0, 0}, {1, 0}, {1, 1}}, Plane(), /*isOpen=*/true)), ERR_FAILURE);
  EXPECT_EQ(region.numLoops(), 0);
}

TEST(LoopRegionTest, LoopsAreJoinedAndSplitWhereTheyTouch) {
  LoopRegion region;
  ASSERT_EQ(region.addLoop(makeLoop({{0, 0}, {-1, 0}, {0, 1}})), ERR_SUCCESS);
  ASSERT_EQ(region.addLoop(makeLoop({{1, 0}, {0, -1}, {0, 0}})), ERR_SUCCESS);
  auto const getCurve = [&](int loop, int i) { return region.getLoop(loop)->getCurves()[i].get(); };
  // Both curves start at the origin, the one point that the two triangles share.
  GCurve const *const first = getCurve(1, 2), *const stop = getCurve(0, 0);
  CurveLoop* const target = region.getLoopFW(0);
  EXPECT_FALSE(region.combineLoopIntoLoopAtNarrowPlace(target, target, stop, stop));
  ASSERT_TRUE(region.combineLoopIntoLoopAtNarrowPlace(target, region.getLoopFW(1), stop, first));
  ASSERT_EQ(region.numLoops(), 1);
  EXPECT_EQ(target->getTags().size(), 6);
  EXPECT_TRUE(target->isContinuousWithinTolerance(1e-9, ValidateAlways));

  EXPECT_FALSE(region.splitLoopAtNarrowPlace(target, first, getCurve(0, 1)));
  EXPECT_FALSE(region.splitLoopAtNarrowPlace(target, first, nullptr));
  ASSERT_TRUE(region.splitLoopAtNarrowPlace(target, first, stop));
  ASSERT_EQ(region.numLoops(), 2);
  // Addresses are compared: joining and splitting hand on the curve objects themselves.
  EXPECT_EQ(getCurve(0, 0), stop);
  EXPECT_EQ(getCurve(1, 0), first);
  EXPECT_EQ(region.getLoop(1)->numCurves(), 3);
}

TEST(LoopRegionTest, RegionsOfOtherOriginsAreTakenOver) {
  Plane const shifted(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(5, 5, 0)), turned(XYZ(0, 1, 0), XYZ(-1, 0, 0), XYZ(5, 5, 0));
  for (Plane const* plane : {&shifted, &turned}) {
    LoopRegion region, other(*plane);
    ASSERT_EQ(other.addLoop(makeLoop(makeOutline({0, 0}, {2, 2}), *plane)), ERR_SUCCESS);
    region.takeOverLoopRegion(&other);
    EXPECT_EQ(other.numLoops(), 0);
    ASSERT_EQ(region.numLoops(), 1);
    EXPECT_EQ(region.getEnvelope()[1][1], 7);
    // Turned, u runs along y and v against x, so the square covers x from 3 to 5 instead of 5 to
    // 7. In y it covers 5 to 7 both times.
    EXPECT_EQ(classify(region, plane == &shifted ? 6 : 4, 6), PNT_INSIDE);
  }
}

}
