/*
 * Tests a transformation that shifts points by a tiny distance, and the question whether a polygon
 * needs it. One test goes there and back again; the other asks about polygons of different shapes.
 */
#include "Triangulation/NonLinearTrf.h"

#include <gtest/gtest.h>

#include "basalt/geometry/UV.h"

namespace {

Arr<double[2]> toPoints(std::initializer_list<UV> items) {
  Arr<double[2]> points;
  for (UV const& item : items) points.append(item);
  return points;
}

TEST(NonLinearTrf, MovesPointsAndBack) {
  double const corners[2][2] = {{0, 0}, {2, 1}};
  Arr<double[2]> const given = toPoints({{0, 0}, {1, 0}, {2, 0}, {0.999913560248, 0.499932105679}});
  Arr<double[2]> points = given;
  applyNonLinearTrf(points, corners, false);
  // The fourth point is left out because it is the centre, which stays where it is.
  for (int i = 0; i < 3; ++i) EXPECT_NEAR(vecDist2d(points[i], given[i]), 1e-7, 1e-15);
  EXPECT_GT(points[1][1] - (points[0][1] + points[2][1]) / 2, 1e-8);  // no longer on a line
  EXPECT_EQ(UV(points[3]), UV(given[3]));                             // the centre
  applyNonLinearTrf(points, corners, true);
  for (int i = 0; i < 4; ++i) EXPECT_LT(vecDist2d(points[i], given[i]), 1e-15);
}

TEST(NonLinearTrf, IsNeededUnlessStrictlyConvex) {
  EXPECT_FALSE(shouldApplyNonLinearTrf({}));
  EXPECT_TRUE(shouldApplyNonLinearTrf(toPoints({{0, 0}, {1, 0}})));
  EXPECT_FALSE(shouldApplyNonLinearTrf(toPoints({{0, 0}, {1, 0}, {1, 1}, {0, 1}})));
  EXPECT_FALSE(shouldApplyNonLinearTrf(toPoints({{0, 1}, {1, 1}, {1, 0}, {0, 0}})));
  // The point at (0.5, 0) lies on a straight side; the next polygon has a reflex corner at (1, 1).
  // The square above passes in either direction.
  EXPECT_TRUE(shouldApplyNonLinearTrf(toPoints({{0, 0}, {0.5, 0}, {1, 0}, {1, 1}, {0, 1}})));
  EXPECT_TRUE(shouldApplyNonLinearTrf(toPoints({{0, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}})));
}

}
