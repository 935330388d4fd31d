/*
 * Checks the signs of orientation and inCircle for points so close to a line or circle that plain
 * double arithmetic would lose the difference. Points exactly on it must give zero. Rotating the
 * arguments must keep the sign, and swapping two of them must flip it.
 */
#include "Triangulation/delaunay/ExactPredicates.h"

#include <gtest/gtest.h>

namespace {

int signOf(double x) { return (x > 0) - (x < 0); }

TEST(ExactPredicates, SeePointsBesideALine) {
  struct {
    double x, y;
    int side;
  } const cases[] = {
      {0, 0, 0},
      {3, 3, 0},
      {0x1p-1000, 0x1p-1000, 0},
      {0.1, 0.1, 0},
      {0x1p-60, 0, -1},
      {0, 0x1p-60, 1},
      {0x1p-110, 0x1p-111, -1},
      {0x1p-111, 0x1p-110, 1},
      {0.5, 0x1.fffffffffffffp-2, -1},
  };
  // The line is y = x, and the sign is that of y - x. For (2^-60, 0) the plain formula rounds
  // 2^-60 - 1 to -1 and gets 0 instead of a negative value.
  double const a[2] = {1, 1}, b[2] = {2, 2};
  for (auto const& [x, y, side] : cases) {
    double const point[2] = {x, y};
    EXPECT_EQ(signOf(orientation(a, b, point)), side) << x << ' ' << y;
    EXPECT_EQ(signOf(orientation(b, point, a)), side) << x << ' ' << y;
    EXPECT_EQ(signOf(orientation(b, a, point)), -side) << x << ' ' << y;
  }
}

TEST(ExactPredicates, SeePointsBesideACircle) {
  struct {
    double x, y;
    int side;
  } const cases[] = {
      {0, 0, 1},           {0, -1, 0}, {0.6, -0.8, -1}, {0x1p-60, -1, -1}, {0x1p-60, -0x1.fffffffffffffp-1, 1},
      {-0x1p-200, -1, -1},
  };
  // Counterclockwise, so inside is positive. The doubles nearest to 0.6 and 0.8 have squares that
  // add up to slightly more than 1, so that point lies outside.
  double const a[2] = {1, 0}, b[2] = {0, 1}, c[2] = {-1, 0};
  for (auto const& [x, y, side] : cases) {
    double const point[2] = {x, y};
    EXPECT_EQ(signOf(inCircle(a, b, c, point)), side) << x << ' ' << y;
    EXPECT_EQ(signOf(inCircle(c, a, b, point)), side) << x << ' ' << y;
    EXPECT_EQ(signOf(inCircle(c, b, a, point)), -side) << x << ' ' << y;
  }
}

TEST(ExactPredicates, SeeTheCircleAroundARectangle) {
  double const corners[][2] = {{0.3, 0.1}, {4.7, 0.1}, {4.7, 3.3}, {0.3, 3.3}}, within[] = {0.3, 0.1 + 0x1p-55};
  for (int i = 0; i < 4; ++i)
    EXPECT_EQ(inCircle(corners[i], corners[(i + 1) % 4], corners[(i + 2) % 4], corners[(i + 3) % 4]), 0) << i;
  EXPECT_GT(inCircle(corners[1], corners[2], corners[3], within), 0);
}

}
