/*
 * Checks that the local, eye and page coordinates of a view fit together, in parallel, perspective
 * and broken views. A point goes to the page through one matrix and back through its inverse, and
 * both ends are compared with values worked out by hand. The same axes, origin and page centre
 * then serve for distances in dots and levels of detail.
 */
#include "pictor/draw/GView.h"

#include <gtest/gtest.h>

#include "pictor/draw/SilhouetteViewInfo.h"
#include "pictor/nodes/GLod.h"

namespace {

XYZ const RIGHT = {0.6, 0.8, 0}, UP = {0, 0, 1}, ORIGIN = {5, -3, 2};
double const PAGE[2] = {400, 300};

XYZ transform(Trf4 const& trf, XYZ const& pnt) {
  XYZ out;
  trf.transformPoint(pnt, out);
  return out;
}

TEST(GViewTest, PagesAreLeftTheWayTheyWereEntered) {
  for (bool const isPerspective : {false, true}) {
    GView const view = isPerspective ? GView::makePerspective(ORIGIN, RIGHT, UP, 500, 2, 50, PAGE)
                                     : GView::makeParallel(RIGHT, UP, ORIGIN, 12, PAGE);
    XYZ towards;
    view.getViewDir(towards);
    EXPECT_TRUE(almostEqual(towards, {0.8, -0.6, 0}));

    XYZ const pnt = ORIGIN + RIGHT * 3 + UP * 1.5 - towards * 10;
    XYZ const page = transform(view.getLocalToPage(), pnt);
    // In perspective 500 * 3 / 10 = 150 and 500 * 1.5 / 10 = 75, and the depth 2 * 50 / distance -
    // (2 + 50) is -2 at distance 2 and -50 at distance 50. In parallel each coordinate is just 12
    // times as large.
    XYZ const expected = isPerspective ? XYZ(400 + 150, 300 + 75, 100 / 10. - 52) : XYZ(400 + 36, 300 + 18, -120);
    EXPECT_TRUE(vecDist(page, expected) < 1e-9);
    EXPECT_TRUE(vecDist(transform(view.getPageToLocal(), page), pnt) < 1e-9);
    EXPECT_TRUE(vecDist(transform(view.getProjToEyeTrf4(), page), XYZ(3, 1.5, -10)) < 1e-9);
    // Both are two page units taken back to local size: 2 * 10 / 500 and 2 / 12.
    EXPECT_NEAR(view.getLocalPickEpsPerspective(pnt), isPerspective ? 0.04 : 1. / 6, 1e-12);

    Trf4 product;
    Trf4::concatTrf(view.getPageToLocal(), view.getLocalToPage(), &product);
    for (int i = 0; i < 4; ++i)
      for (int j = 0; j < 4; ++j) EXPECT_NEAR(product.m[i][j], i == j, 1e-9);
  }
}

TEST(GViewTest, PiecesOfABrokenViewMoveTogether) {
  GView view;
  ViewLayout layout;
  layout.m_parts.append({{0, 0}, {10, 10}, {0, 0}});
  // The gap from 10 to 20 shrinks to 2, as the second part now begins at 20 - 8 = 12.
  layout.m_parts.append({{20, 0}, {30, 10}, {-8, 0}});
  view.setLayout(layout, 1);
  EXPECT_TRUE(almostEqual(transform(view.getLocalToPage(), {25, 5, 1}), {17, 5, 1}));
  EXPECT_TRUE(almostEqual(transform(view.getPageToLocal(), {17, 5, 1}), {25, 5, 1}));
  EXPECT_TRUE(almostEqual(transform(view.getLocalToWhole(), {25, 5, 1}), {25, 5, 1}));

  for (double const x : {4., 19., 22.}) {  // in the first part; nearest to the second; in it
    XYZ pnt = {x, 5, 0};
    layout.wholeToBroken(pnt, 1, Trf4(), view.getBoundedSpace());
    EXPECT_EQ(pnt.x, x < 10 ? x : x - 8);
    layout.brokenToWhole(pnt, 1, Trf4(), view.getBoundedSpace());
    // 19 goes to 11, midway between the parts at 10 and 12, so the way back is not settled.
    if (x != 19) EXPECT_EQ(pnt.x, x);
  }
}

TEST(GViewTest, DisplayDistancesAreDots) {
  SilhouetteViewInfo const parallel(GView::makeParallel(RIGHT, UP, ORIGIN, 12, PAGE), /*convexOnly=*/true);
  EXPECT_NEAR(parallel.getDisplayDistance(ORIGIN, ORIGIN + XYZ(0.8, -0.6, 0) * 7 + UP * 2), 24, 1e-9);

  SilhouetteViewInfo const perspective(GView::makePerspective(ORIGIN, RIGHT, UP, 500, 2, 50, PAGE), true);
  // The two points are seen at a right angle, and unit vectors at a right angle are sqrt(2) apart.
  EXPECT_NEAR(perspective.getDisplayDistance(ORIGIN + UP * 4, ORIGIN + RIGHT * 9), 500 * std::sqrt(2), 1e-9);
  XYZ dir;
  perspective.getViewDirThroughPoint(ORIGIN + UP * 4, dir);
  EXPECT_TRUE(almostEqual(dir, -UP));
  // At the eye itself no direction exists, and the x axis stands in.
  perspective.getViewDirThroughPoint(ORIGIN, dir);
  EXPECT_TRUE(almostEqual(dir, {1, 0, 0}));
}

TEST(GViewTest, LevelsOfDetailFollowTheScale) {
  struct Case {
    double scale;
    int lod;
  };
  // The level is log2 of the scale rounded up and held within 0 and 15: 64 gives 6, 65 gives 7.
  for (Case const c : {Case{0.1, 0}, {1, 0}, {1.1, 1}, {64, 6}, {65, 7}, {1e9, 15}}) {
    GView const view = GView::makeParallel(RIGHT, UP, ORIGIN, c.scale, PAGE);
    EXPECT_EQ(LODManager::findLod(&view, 600), c.lod) << c.scale;
  }
}

// The way from the page back to the eye follows from the way there.
TEST(GViewTest, AHostMaySetTheProjection) {
  double const page[2] = {3, 4};
  XYZ const right(0.6, 0.8, 0), up(0, 0, 1);
  GView const made = GView::makeParallel(right, up, XYZ(1, 2, 3), 100, page);
  GView set = GView::makeParallel(right, up, XYZ(1, 2, 3), 50, page);
  // A scale left over from 50 would show: page x = 5 is (5 - 3) / 100 = 0.02 in the eye's
  // coordinates, not 0.04.
  set.setLocalToPage(made.getLocalToPage());
  for (XYZ const& pnt : {XYZ(), XYZ(5, 6, 7)}) {
    XYZ expected, found;
    made.getProjToEyeTrf4().transformPoint(pnt, expected);
    set.getProjToEyeTrf4().transformPoint(pnt, found);
    EXPECT_TRUE(vecAlmostEqual(found, expected));
    made.getPageToLocal().transformPoint(pnt, expected);
    set.getPageToLocal().transformPoint(pnt, found);
    EXPECT_TRUE(vecAlmostEqual(found, expected));
  }
}

}
