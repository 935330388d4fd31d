/*
 * Tests searches that compare evenly spaced samples and return the nearest of them, which needn't
 * be the nearest point of the curve or surface.
 */
#include "gnodeutil/BruteForceClosestPoint.h"

#include <gtest/gtest.h>

#include "basalt/Geometry.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

namespace {

TEST(BruteForceClosestPointTest, OneOfThePlacesOnACurve) {
  GLine const line(XYZ(0, 0, 0), XYZ(4, 0, 0));
  // Five samples on the line lie at 0, 1, 2, 3 and 4, so 1.2 is answered with 1 at the distance
  // 0.2. One sample is too few and 10001 are too many; both leave the 7s untouched.
  struct {
    XYZ pnt;
    int samples;
    Err err;
    double param, dist;
  } const cases[] = {{{2, 0, 0}, 2, ERR_SUCCESS, 4, 2},  // equally far: the last one
                     {{2, 3, 0}, 5, ERR_SUCCESS, 2, 3},
                     {{1.2, 0, 0}, 5, ERR_SUCCESS, 1, 0.2},
                     {{1, 0, 0}, 1, ERR_BAD_ARGUMENTS, 7, 7},
                     {{1, 0, 0}, 10001, ERR_BAD_ARGUMENTS, 7, 7}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    double param = 7, dist = 7;
    EXPECT_EQ(bruteForceFindClosestPointOnCurve(&line, test.pnt, test.samples, param, dist), test.err);
    EXPECT_DOUBLE_EQ(param, test.param);
    EXPECT_NEAR(dist, test.dist, 1e-12);
  }
}

TEST(BruteForceClosestPointTest, OneOfThePlacesOnASurface) {
  Plane const plane;
  // Three samples each way lie at u = 0, 1, 2 and v = -1, 2, 5.
  UV const center(1, 2), halfSize(1, 3);
  UV uv;
  double dist;
  EXPECT_EQ(bruteForceFindClosestPointOnSurface(&plane, XYZ(1, 2, 5), center, halfSize, 3, dist, uv), ERR_SUCCESS);
  EXPECT_EQ(uv, center);
  EXPECT_DOUBLE_EQ(dist, 5);
  EXPECT_EQ(bruteForceFindClosestPointOnSurface(&plane, XYZ(0.5, 9, 0), center, halfSize, 3, dist, uv), ERR_SUCCESS);
  EXPECT_EQ(uv, UV(0, 5));  // equally far: the first one
  // Two samples are enough on a curve but not on a surface.
  EXPECT_EQ(bruteForceFindClosestPointOnSurface(&plane, XYZ(1, 2, 5), center, halfSize, 2, dist, uv),
            ERR_BAD_ARGUMENTS);
}

}
