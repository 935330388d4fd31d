/*
 * Checks four curve helpers on shapes whose results can be worked out by hand. One builds a band
 * around a curve at a given distance, one crosses two curves as they appear on a plane, one
 * intersects curves directly so that touching ends and overlaps show up, and one flattens a curve
 * onto a plane. The tests share no state, so they can run in any order.
 */
#include "gnodeutil/visitors/ProjectedCurvesIntersect.h"

#include <gtest/gtest.h>

#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

namespace {

TEST(ProjectedCurvesTest, TheBandHasSidesAndCaps) {
  Plane const plane;
  double const range[2] = {0, HALF_PI}, x[3] = {1, 0, 0}, y[3] = {0, 1, 0}, origin[3] = {0, 0, 0};
  GLine const segment(XYZ(0, 0, 0), XYZ(3, 0, 0)), line(/*bounded=*/false, origin, x), point(origin, origin);
  GArc const arc(origin, 1, x, y, range), circle(origin, 5, x, y);
  GEllipse const ellipse(origin, 3, 1, x, y);
  struct Case {
    GCurve const* curve;
    double halfWidth;
    int count;
  };
  // Two sides and two caps make 4. The unbounded line and the closed circle have no caps, and a
  // point has just one curve around it. The arc of radius 1 loses its inner side at a distance of
  // 2, which leaves 3. A width of 1e-10 gives no band.
  for (Case const c : {Case{&segment, 0.5, 4},
                       {&line, 0.5, 2},
                       {&point, 0.5, 1},
                       {&arc, 2, 3},
                       {&arc, 0.5, 4},
                       {&circle, 0.5, 2},
                       {&ellipse, 2, 1},
                       {&segment, 1e-10, 0}}) {
    OwnerArr<GCurve> band;
    buildCurveOffsetBand(c.curve, band, plane, c.halfWidth);
    EXPECT_EQ(band.size(), c.count);
    // All of a narrow one is as far from the curve as it should be.
    for (int i = 0; c.halfWidth < 1 && i < band.size(); ++i) {
      for (double const t : {0.1, 0.5, 0.8}) {
        double pnt[3], nearest, dist;
        band[i]->evaluate(band[i]->isBound(), t, pnt);
        // Points on a cap are half a width away from an end of the curve, so a bounded curve has
        // to be measured with its ends.
        if (c.curve->isBound()) {
          ASSERT_EQ(c.curve->invertPoint(pnt, &nearest, &dist), ERR_SUCCESS);
        } else {
          ASSERT_EQ(c.curve->projectPoint(pnt, nullptr, &nearest, false, &dist), ERR_SUCCESS);
        }
        EXPECT_NEAR(dist, c.halfWidth, 1e-9);
      }
    }
  }
}

TEST(ProjectedCurvesTest, CrossingsBelongToTheCurvesThemselves) {
  Plane const plane;
  // These pass each other 3 apart in z (5 against 2) and cross only in the projection, at x = 4.
  // The second one gets to y = 0 after a quarter of its way from -1 to 3.
  GLine const ray(XYZ(0, 0, 5), XYZ(10, 0, 5)), across(XYZ(4, -1, 0), XYZ(4, 3, 8));
  double const length = across.approxLength();
  for (bool const normalized : {false, true}) {
    for (double const halfWidth : {0., 0.5}) {
      CompareSetResult result;
      Arr<double> params1, params2;
      Arr<double[3]> points;
      ASSERT_EQ(projectedCurvesIntersect(&ray, &across, true, true, plane, &result, normalized, normalized, &params1,
                                         halfWidth > 0 ? nullptr : &params2, &points, halfWidth),
                ERR_SUCCESS);
      EXPECT_EQ(params1.size(), points.size());
      ASSERT_EQ(points.size(), halfWidth > 0 ? 2 : 1);
      double const unit = normalized ? 10 : 1;
      EXPECT_NEAR(std::min(params1.front(), params1.back()) * unit, 4, 1e-5);
      // For a half width of 0.5 the sides of the band are at x = 3.5 and 4.5, but the parameters
      // are 4 and 5: the half width is added to the place on each side.
      EXPECT_NEAR(std::max(params1.front(), params1.back()) * unit, 4 + 2 * halfWidth, 1e-5);
      if (halfWidth == 0) EXPECT_NEAR(params2[0] * (normalized ? length : 1), length / 4, 1e-9);
    }
  }
}

TEST(ProjectedCurvesTest, TouchingEndsCount) {
  double const x[3] = {1, 0, 0}, y[3] = {0, 1, 0}, origin[3] = {0, 0, 0}, low[2] = {0, 1}, high[2] = {1, 2};
  // Two pieces of one ellipse that have just the point at parameter 1 in common.
  GEllipse const a(origin, 2, 1, x, y, low), b(origin, 2, 1, x, y, high);
  Arr<double> params1, params2;
  Arr<double[3]> points;
  EXPECT_NE(intersectCurvesWithEndTouches(&a, &b, true, true, false, false, &params1, &params2, &points), CSR_FAILURE);
  ASSERT_GE(points.size(), 1);
  EXPECT_TRUE(vecAlmostEqual(points[0], XYZ(2 * std::cos(1), std::sin(1), 0)));
  EXPECT_NEAR(params1[0], 1, 1e-9);
  EXPECT_NEAR(params2[0], 1, 1e-9);
}

TEST(ProjectedCurvesTest, OverlapsGiveTheirEnds) {
  double const x[3] = {1, 0, 0}, y[3] = {0, 1, 0}, origin[3] = {0, 0, 0}, low[2] = {0, 2}, high[2] = {1, 3};
  GArc const a(origin, 1, x, y, low), b(origin, 1, x, y, high);
  Arr<double> params1, params2;
  Arr<double[3]> points;
  EXPECT_EQ(intersectCurvesWithEndTouches(&a, &b, true, true, false, true, &params1, &params2, &points), CSR_OVERLAP);
  ASSERT_EQ(points.size(), 2);
  // The arcs share the angles from 1 to 2, and the far end comes first. The first arc gives plain
  // angles and the second normalized ones, so 2 becomes (2 - 1) / (3 - 1) = 0.5 and 1 becomes 0.
  struct {
    double param1, param2;
  } const expected[] = {{2, 0.5}, {1, 0}};
  for (int const i : {0, 1}) {
    EXPECT_NEAR(params1[i], expected[i].param1, 1e-9);
    EXPECT_NEAR(params2[i], expected[i].param2, 1e-9);
    EXPECT_TRUE(vecAlmostEqual(points[i], XYZ(std::cos(params1[i]), std::sin(params1[i]), 0)));
  }
}

TEST(ProjectedCurvesTest, AnUprightLineProjectsToAPoint) {
  Plane const plane;
  GLine const upright(XYZ(2, 3, 0), XYZ(2, 3, 9));
  // Nothing of the length is left in the plane, yet there has to be a curve, with both of its ends
  // in one place.
  Owner<GCurve> const projected = projectCurveOntoPlaneOrChord(&upright, plane);
  ASSERT_TRUE(projected);
  XYZ start, end;
  projected->getEnds(start, end);
  EXPECT_TRUE(almostEqual(start, {2, 3, 0}));
  EXPECT_TRUE(almostEqual(end, {2, 3, 0}));
}

}
