/*
 * Starts the refinement of intersections from rough parameters and compares what comes back with
 * exact points. Pairs of surfaces, a curve with a surface, and three surfaces at once are covered,
 * along with starts from which no answer can be reached. Parameters mean little by themselves, so
 * most results are turned into points in space by pointOn before they are compared. A last test
 * asks when two parameter pairs are the same singular point.
 */
#include "intersection/SurfaceRefinement.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), ORIGIN(0, 0, 0);

XYZ pointOn(Surface const& surface, UV const& uv) {
  XYZ pnt;
  surface.evaluate(uv, pnt);
  return pnt;
}

TEST(SurfaceRefinement, PointsMoveOntoTheCommonCurve) {
  CylSurf const cylinder(X, Y, Z, ORIGIN, 2);
  Plane const plane(XYZ(0.6, 0, 0.8), XYZ(0, 0, 1));
  // The two guesses are different points, at angles 0.7 and 0.75 on the cylinder, so the
  // refinement has to bring them together.
  UV const near1(0.7, 0.1);
  UV near2, out1, out2;
  EXPECT_EQ(plane.projectPntToSurf(pointOn(cylinder, UV(0.75, 0)), near2), ERR_SUCCESS);
  bool coincide = true;
  ASSERT_EQ(refineSurfIntPoint(&cylinder, &plane, near1, near2, out1, out2, &coincide), ERR_SUCCESS);
  // The flag speaks of the points passed in, not of those returned: it is false here although the
  // results agree to 1e-9, and true below when these results are passed in again.
  EXPECT_FALSE(coincide);
  EXPECT_LT((pointOn(cylinder, out1) - pointOn(plane, out2)).length(), 1e-9);
  EXPECT_NEAR(out1.u, 0.72, 0.1);
  // Input and output are the same variables here, so the inputs must be read before the outputs
  // are written.
  ASSERT_EQ(refineSurfIntPoint(&cylinder, &plane, out1, out2, out1, out2, &coincide), ERR_SUCCESS);
  EXPECT_TRUE(coincide);

  // One point over the other on parallel surfaces: no way to tell where the curve should be.
  Plane const above(Z, Z), ground(Z, ORIGIN);
  EXPECT_EQ(refineSurfIntPoint(&ground, &above, UV(0, 0), UV(0, 0), out1, out2), ERR_SINGULAR);
}

TEST(SurfaceRefinement, CurvesMeetOrTouchSurfaces) {
  CylSurf const cylinder(X, Y, Z, ORIGIN, 2);
  struct {
    char const* name;
    XYZ start, end;
    double nearT;
    Err err;
    XYZ expected;
  } const cases[] = {{"through", XYZ(5, 0, 1), XYZ(-5, 0, 1), 2.5, ERR_SUCCESS, XYZ(2, 0, 1)},
                     {"touching", XYZ(2, -5, 1), XYZ(2, 5, 1), 4.8, ERR_SUCCESS, XYZ(2, 0, 1)},
                     {"passing", XYZ(3, -5, 1), XYZ(3, 5, 1), 4.8, ERR_FAILURE, XYZ()}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    GLine const line(c.start, c.end);
    // The start decides which crossing is found: the line "through" also meets the cylinder at
    // (-2, 0, 1), but the guess is near (2, 0, 1).
    double uv[2] = {0.1, 0.8}, t = c.nearT;
    XYZ pnt;
    ASSERT_EQ(refineSurfCurveIntersection(&cylinder, &line, uv, &t, &pnt), c.err);
    // "passing" stays 1 away from the cylinder at its nearest, so there is no point to compare.
    if (c.err) continue;
    EXPECT_LT((pnt - c.expected).length(), 1e-6);
    EXPECT_LT((pointOn(cylinder, UV(uv[0], uv[1])) - c.expected).length(), 1e-6);
  }
}

// The line crosses at less than a tenth of a degree, and yet dips deeper than the vertex tolerance.
TEST(SurfaceRefinement, ShallowCrossingsOfLargeSurfacesStand) {
  CylSurf const cylinder(X, Y, Z, ORIGIN, 200);
  GLine const line(false, XYZ(200 - 1e-4, 0, 1), Y);
  // With d = 1e-4 this is sqrt(2 * 200 * d - d * d), about 0.2. The angle of crossing is then
  // about 0.2 / 200 = 0.001 radians, or 0.06 degrees. The search starts at twice the distance,
  // with u = 0.4 / 200 to match.
  double const expected = std::sqrt(200 * 200 - (200 - 1e-4) * (200 - 1e-4));
  double uv[2] = {0.002, 0.8}, t = 0.4;
  ASSERT_EQ(refineSurfCurveIntersection(&cylinder, &line, uv, &t), ERR_SUCCESS);
  EXPECT_NEAR(t, expected, 1e-6);
}

TEST(SurfaceRefinement, ThreeSurfacesMeetInAPoint) {
  CylSurf const cylinder(X, Y, Z, ORIGIN, 2);
  Plane const wall(XYZ(0.6, 0.8, 0), ORIGIN), floor(Z, XYZ(0, 0, 3));
  Surface const* const surfaces[3] = {&cylinder, &wall, &floor};
  double uvs[3][2];
  // The wall and floor cut the cylinder at (-1.6, 1.2, 3) and (1.6, -1.2, 3). Starting beside the
  // first selects it. The parameters are then refined in place.
  for (int i = 0; i < 3; ++i) EXPECT_EQ(surfaces[i]->projectPntToSurf(XYZ(-1.4, 1.5, 2.5), uvs[i]), ERR_SUCCESS);
  bool rankDeficient = true;
  ASSERT_EQ(intersectThreeSurfsLoc(surfaces[0], surfaces[1], surfaces[2], uvs[0], uvs[1], uvs[2], &rankDeficient),
            ERR_SUCCESS);
  EXPECT_FALSE(rankDeficient);
  for (int i = 0; i < 3; ++i)
    EXPECT_LT((pointOn(*surfaces[i], UV(uvs[i][0], uvs[i][1])) - XYZ(-1.6, 1.2, 3)).length(), 1e-9);
}

TEST(SurfaceRefinement, AnApexIsOneSingularPoint) {
  ConeSurf const cone(X, Y, Z, ORIGIN, 0.5);
  EXPECT_TRUE(sameSingularPoint(&cone, UV(0, 0), UV(3, 0), 1e-9));
  // The tolerance of 10 is wider than the distance between the points, but (0, 1) is off the apex
  // and so is not singular.
  EXPECT_FALSE(sameSingularPoint(&cone, UV(0, 0), UV(0, 1), 10));
}

}
