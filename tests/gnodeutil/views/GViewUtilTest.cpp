/*
 * Works out what a view shows: the visible piece of a curve, a visible point of a box, and the
 * model length that a few dots stand for. The display has two regions with a gap between them,
 * plus a rectangle around both. At 10 dots a foot in the parallel view, the regions show x from 0
 * to 4 and from 6 to 10, and the whole display shows 0 to 10.
 */
#include "gnodeutil/views/GViewUtil.h"

#include <gtest/gtest.h>

#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/draw/GView.h"

namespace {

constexpr double RIGHT[3] = {1, 0, 0}, UP[3] = {0, 1, 0}, ORIGIN[3] = {0, 0, 0};

// Two regions side by side, from 0 to 40 and from 60 to 100 dots.
GViewDisplayData makeDisplay() {
  GViewDisplayData display;
  display.regions.append(std::initializer_list<double>{0, 0, 40, 100}.begin());
  display.regions.append(std::initializer_list<double>{60, 0, 100, 100}.begin());
  std::copy_n(std::initializer_list<double>{0, 0, 100, 100}.begin(), 4, display.whole);
  display.hasWhole = true;
  return display;
}

// The view keeps a pointer to the display, so m_display is declared before it and outlives it.
struct ParallelView : testing::Test {
  ParallelView() { m_view.setDisplayData(&m_display); }

  double const m_pageOrigin[2] = {0, 0};
  GViewDisplayData m_display = makeDisplay();
  GView m_view = GView::makeParallel(RIGHT, UP, ORIGIN, /*s=*/10, m_pageOrigin);
};

// The order of the ends matters: the cut piece has to run in the direction of the original curve.
void expectEnds(GCurve const& curve, XYZ const& start, XYZ const& end) {
  XYZ ends[2];
  curve.getEnds(ends[0], ends[1]);
  EXPECT_LT(vecDist(ends[0], start), 1e-6);
  EXPECT_LT(vecDist(ends[1], end), 1e-6);
}

TEST_F(ParallelView, LengthsComeFromTheScale) {
  m_view.setScale(304.8);
  m_view.setZoom(2);
  EXPECT_NEAR(GViewUtil::convertPixelSizeIntoPhisical(&m_view, 10), 10, 1e-9);
  EXPECT_EQ(GViewUtil::convertPixelSizeIntoPhisical(nullptr, 10), 0);
  // Two dots at a scale of 304.8 and a zoom of 2 are 2 / (304.8 * 2) = 1 / 304.8.
  EXPECT_NEAR(GViewUtil::getLocalPickEpsForGNode(&m_view, nullptr, 2), 1 / 304.8, 1e-12);
}

TEST_F(ParallelView, CurvesAreCutToTheFirstRegionThatShowsThem) {
  Owner<GCurve> visible;
  // The first line crosses both regions and is cut to the first, 0 to 4, or to 0 to 10 for the
  // whole display. The second starts in the gap at x = 5 and is cut to 6 to 8.
  GLine const across(XYZ(-3, 5, 2), XYZ(20, 5, 2)), second(XYZ(5, 1, 0), XYZ(8, 1, 0)),
      outside(XYZ(0, -5, 0), XYZ(1, -5, 0));
  ASSERT_TRUE(GViewUtil::getVisibleCurveSeg(&m_view, &across, visible, /*wholeDisplay=*/false));
  expectEnds(*visible, {0, 5, 2}, {4, 5, 2});
  ASSERT_TRUE(GViewUtil::getVisibleCurveSeg(&m_view, &across, visible, /*wholeDisplay=*/true));
  expectEnds(*visible, {0, 5, 2}, {10, 5, 2});
  ASSERT_TRUE(GViewUtil::getVisibleCurveSeg(&m_view, &second, visible, /*wholeDisplay=*/false));
  expectEnds(*visible, {6, 1, 0}, {8, 1, 0});
  // A line that no region shows still succeeds and comes back uncut, so a true result does not
  // mean that the curve is visible.
  ASSERT_TRUE(GViewUtil::getVisibleCurveSeg(&m_view, &outside, visible, /*wholeDisplay=*/false));
  expectEnds(*visible, {0, -5, 0}, {1, -5, 0});
  GEllipse const ellipse;
  EXPECT_FALSE(GViewUtil::getVisibleCurveSeg(&m_view, &ellipse, visible, /*wholeDisplay=*/false));
}

TEST_F(ParallelView, PointsAndBoxesShow) {
  // The edge belongs to the display: x = 10 is dot 100, while 10.1 is dot 101 and outside. Depth
  // does not matter.
  EXPECT_TRUE(GViewUtil::isModelPointInsideDisplay(&m_view, XYZ(10, 5, 77)));
  EXPECT_FALSE(GViewUtil::isModelPointInsideDisplay(&m_view, XYZ(10.1, 5, 0)));

  XYZ pnt;
  // The regions show the box from 3 to 4 and from 6 to 9. The point is the middle of the wider
  // part, 7.5.
  ASSERT_TRUE(GViewUtil::getVisibleModelPoint(&m_view, Outline(XYZ(3, 1, 0), XYZ(9, 3, 0)), pnt));
  EXPECT_LT(vecDist(pnt, XYZ(7.5, 2, 0)), 1e-9);  // the other middle is at 3.5
  // From 4.5 to 5.5 the box lies wholly in the gap.
  EXPECT_FALSE(GViewUtil::getVisibleModelPoint(&m_view, Outline(XYZ(4.5, 1, 0), XYZ(5.5, 3, 0)), pnt));
}

TEST(PerspectiveViewTest, TheVisiblePartWidensWithTheDistance) {
  GViewDisplayData const display = makeDisplay();
  double const centre[2] = {50, 50};
  GView view = GView::makePerspective(ORIGIN, RIGHT, UP, /*f=*/100, /*nearDist=*/1, /*farDist=*/99, centre);
  view.setDisplayData(&display);
  // 20 feet away the display shows 10 feet to either side.
  GLine const across(XYZ(-30, 0, -20), XYZ(30, 0, -20));
  Owner<GCurve> visible;
  ASSERT_TRUE(GViewUtil::getVisibleCurveSeg(&view, &across, visible, /*wholeDisplay=*/true));
  // With f = 100, the 50 dots from the centre to the edge span 50 * 20 / 100 = 10 feet at a
  // distance of 20.
  expectEnds(*visible, {-10, 0, -20}, {10, 0, -20});

  // Half-way to the far plane two dots are a foot.
  GLine const away(XYZ(0, 0, -10), XYZ(0, 0, -80));
  EXPECT_NEAR(GViewUtil::getLocalPickEpsForGNode(&view, &away, 0), 1, 1e-9);
  // At the line's far end, 80 feet away, a dot is 80 / 100 = 0.8 feet, so two dots are 1.6.
  EXPECT_NEAR(GViewUtil::getLocalPickEpsForGNode(&view, &away, 2), 1.6, 1e-9);
}

}
