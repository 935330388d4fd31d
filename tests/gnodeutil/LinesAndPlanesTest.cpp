/*
 * Checks small helpers for lines in the plane and in space and for planes. In the plane a line is
 * written as a * u + b * v + c = 0, and the tests go from point and direction to that form, back
 * again, and from one coordinate to the other. Outputs are preset to 7 so that a case can show
 * whether a failing call left them alone.
 */
#include "gnodeutil/LinesAndPlanes.h"

#include <gtest/gtest.h>

#include "surfaces/analytic/Plane.h"

namespace {

TEST(LinesAndPlanesTest, LinesBecomeEquations) {
  struct {
    double pnt[2], dir[2];
    Err err;
    // The v coefficient is scaled to 1, so direction (1, 1) through the origin gives -u + v = 0. A
    // vertical line has no such form and gets u - 3 = 0 instead.
    double equation[3];
  } const cases[] = {
      {{0, 0}, {1, 1}, ERR_SUCCESS, {-1, 1, 0}},
      {{3, 5}, {0, 2}, ERR_SUCCESS, {1, 0, -3}},
      {{3, 5}, {2, 0}, ERR_SUCCESS, {0, 1, -5}},
      {{3, 5}, {1e-10, 1e-10}, ERR_FAILURE, {7, 7, 7}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    double found[3] = {7, 7, 7};
    EXPECT_EQ(getParametricEquationForLine(test.pnt, test.dir, found[0], found[1], found[2]), test.err);
    for (int i = 0; i < 3; ++i) EXPECT_DOUBLE_EQ(found[i], test.equation[i]);
  }
}

TEST(LinesAndPlanesTest, EquationsGiveTheOtherCoordinate) {
  struct {
    // The index tells which coordinate the value is for: u = 2 in u + v - 3 = 0 gives v = 1. If
    // the other coordinate has coefficient 0 the call fails, with the given one stored and the
    // other set to 0. A bad index leaves both untouched.
    int index;
    double value, equation[3];
    Err err;
    UV uv;
  } const cases[] = {
      {0, 2, {1, 1, -3}, ERR_SUCCESS, {2, 1}},       {1, 2, {1, 2, -3}, ERR_SUCCESS, {-1, 2}},
      {0, 4, {0, 2, -3}, ERR_SUCCESS, {4, 1.5}},     {1, 4, {0, 1, -3}, ERR_FAILURE, {0, 4}},
      {0, 4, {1, 0, -3}, ERR_FAILURE, {4, 0}},       {1, 4, {2, 0, -3}, ERR_SUCCESS, {1.5, 4}},
      {2, 4, {1, 1, -3}, ERR_BAD_ARGUMENTS, {7, 7}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    UV uv(7, 7);
    EXPECT_EQ(getUvForPntOnALine(test.index, test.value, test.equation[0], test.equation[1], test.equation[2], uv),
              test.err);
    EXPECT_EQ(uv, test.uv);
  }
}

TEST(LinesAndPlanesTest, EquationsBecomeLines) {
  struct {
    double a, b, c;
    Err err;
    // The point is where the line meets u = 0, here 4v = 8 and so v = 2, or v = 0 for a vertical
    // line.
    UV pnt, dir;
  } const cases[] = {
      {2, 4, -8, ERR_SUCCESS, {0, 2}, {1, -0.5}},
      {3, 0, -6, ERR_SUCCESS, {2, 0}, {0, 1}},
      {0, 1, -1, ERR_SUCCESS, {0, 1}, {1, 0}},
      {0, 0, 1, ERR_FAILURE, {7, 7}, {7, 7}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    UV pnt(7, 7), dir(7, 7);
    EXPECT_EQ(parametric2dLineToVec(test.a, test.b, test.c, pnt, dir), test.err);
    EXPECT_EQ(pnt, test.pnt);
    EXPECT_EQ(dir, test.dir);
  }
}

TEST(LinesAndPlanesTest, RaysCrossAheadOfTheirStarts) {
  struct {
    UV pnt, dir;
    // The first ray leaves the origin along u. A crossing behind either start does not count, but
    // one exactly at a start does.
    bool cross;
  } const cases[] = {
      {{5, -5}, {0, 1}, true}, {{5, 5}, {0, 1}, false}, {{-5, -5}, {0, 1}, false},
      {{5, 5}, {1, 0}, false}, {{5, 0}, {0, 1}, true},  {{0, -5}, {0, 1}, true},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    UV crossing;
    EXPECT_EQ(raysIntersect2d(UV(0, 0), UV(1, 0), test.pnt, test.dir, crossing), test.cross);
    if (test.cross) {
      EXPECT_EQ(crossing, UV(test.pnt.u, 0));
    }
  }
}

TEST(LinesAndPlanesTest, LinesInSpaceAreMeasured) {
  bool areParallel = true;
  double t1 = 7, t2 = 7;
  EXPECT_DOUBLE_EQ(lineLineMinDist(XYZ(1, 0, 0), XYZ(2, 0, 0), XYZ(0, 3, 1), XYZ(0, 1, 0), &areParallel, &t1, &t2), 1);
  EXPECT_FALSE(areParallel);
  // The parameters count multiples of the directions as given: from x = 1, half of (2, 0, 0)
  // backwards reaches x = 0.
  EXPECT_DOUBLE_EQ(t1, -0.5);
  EXPECT_DOUBLE_EQ(t2, -3);
  EXPECT_DOUBLE_EQ(lineLineMinDist(XYZ(), XYZ(1, 0, 0), XYZ(5, 3, 4), XYZ(-2, 0, 0), &areParallel, &t1), 5);
  EXPECT_TRUE(areParallel);
  // Still the value of the call before: parallel lines have no single nearest pair, so the
  // parameter is not written.
  EXPECT_DOUBLE_EQ(t1, -0.5);
  // Multiples of this direction are rounded, and the lines must still be found parallel.
  XYZ const along(99.1, 56.2, 0);
  EXPECT_NEAR(lineLineMinDist(XYZ(), along, XYZ(0, 0, 5) + 0.3 * along, -0.8 * along, &areParallel), 5, 1e-9);
  EXPECT_TRUE(areParallel);
}

TEST(LinesAndPlanesTest, PlanesAreFittedAndCompared) {
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {XYZ(0, 0, 3), XYZ(4, 0, 3), XYZ(4, 4, 3), XYZ(0, 4, 3)}) pnts.append(pnt);
  Plane plane;
  double deviation;
  ASSERT_EQ(mock_computeBestFitPlane(pnts, &plane, &deviation), ERR_SUCCESS);
  EXPECT_NEAR(deviation, 0, 1e-12);
  EXPECT_NEAR(std::abs(plane.getNorm().z), 1, 1e-12);
  // Raising two opposite corners by 0.5 puts the best plane at z = 3.25, with each corner 0.25
  // away.
  pnts[0].z = pnts[2].z = 3.5;
  ASSERT_EQ(mock_computeBestFitPlane(pnts, &plane, &deviation), ERR_SUCCESS);
  EXPECT_NEAR(deviation, 0.25, 1e-12);

  Plane turned(plane);
  EXPECT_TRUE(arePlanesEqual(&plane, &turned));
  // The same plane facing the other way does not count as equal.
  turned.setOrientFlag(!turned.getOrientFlag());
  EXPECT_FALSE(arePlanesEqual(&plane, &turned));
  EXPECT_FALSE(arePlanesEqual(&plane, nullptr));
}

}
