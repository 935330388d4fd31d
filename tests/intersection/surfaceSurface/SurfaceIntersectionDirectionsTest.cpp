/*
 * Checks findSurfIntDirs, which takes two surfaces with the parameters of a point they share and
 * gives the directions in which their intersection leaves it. In the table test a point is
 * projected onto both surfaces, and each direction found is evaluated on both and followed for a
 * short step. The TangentSurfIntInfo filled in by the same call tells crossing, touching and
 * coinciding surfaces apart. It is also the source for estimateDeviations, so the directions have
 * to be found first.
 */
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

TEST(SurfaceIntersectionDirections, LeadAlongBothSurfaces) {
  Plane const wall(X, XYZ(1, 0, 0)), slope(XYZ(0.6, 0, 0.8), XYZ(1, 0, 0)), section(Y, XYZ(0, 0, 0));
  CylSurf const upright(X, Y, Z, XYZ(0, 0, 0), 1);
  // Near (1, 0, 0) the upright cylinder is x = 1 - y²/2. The one around it is x = 1 - z²/4, so
  // they meet along z = ±√2 y, which is four ways out. The one beside it is x = 1 + z²/4 and
  // shares just the point, which gives none.
  CylSurf const aroundIt(X, Z, -Y, XYZ(-1, 0, 0), 2), besideIt(X, Z, -Y, XYZ(3, 0, 0), 2);
  ConeSurf const cone(X, Y, Z, XYZ(0, 0, 0), 0.5);
  double const halfTurn[2] = {-HALF_PI, HALF_PI};
  GArc const meridian(XYZ(0, 0, 0), 2, X, Z, halfTurn);
  SurfRev const sphere(X, Y, Z, XYZ(0, 0, 0), &meridian);  // its poles are singular
  XYZ const pole(0, 0, 2);
  Plane const roof(Z, pole), pitch(XYZ(0.6, 0, 0.8), pole);
  // At the pole the tunnel falls by x²/2 and the sphere by (x² + y²)/4. These are equal where y =
  // ±x, hence four directions.
  CylSurf const tunnel(X, Z, -Y, XYZ(0, 0, 1), 1);
  // A curve that runs through the point counts twice, once for each way it leaves.
  struct {
    char const* name;
    Surface const *first, *second;
    XYZ pnt;
    int count;
    bool touch;
  } const cases[] = {{"crossing planes", &wall, &slope, XYZ(1, 2, 0), 2, false},
                     {"cylinder through plane", &slope, &upright, XYZ(1, 0, 0), 2, false},
                     {"plane along a ruling", &wall, &upright, XYZ(1, 0, 3), 2, true},
                     {"crossed cylinders, one within the other", &upright, &aroundIt, XYZ(1, 0, 0), 4, true},
                     {"crossed cylinders side by side", &besideIt, &upright, XYZ(1, 0, 0), 0, true},
                     {"plane through an apex", &section, &cone, XYZ(0, 0, 0), 2, false},
                     {"plane through a pole", &pitch, &sphere, pole, 2, false},
                     {"plane on a pole", &sphere, &roof, pole, 0, true},
                     {"cylinder within a sphere at the pole", &tunnel, &sphere, pole, 4, true}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Surface const* const surfaces[2] = {c.first, c.second};
    double uvs[2][2];
    for (int i = 0; i < 2; ++i) (void)surfaces[i]->projectPntToSurf(c.pnt, uvs[i]);
    Arr<EdgePntVec> pntVecs;
    Arr<double[3]> dirs;
    TangentSurfIntInfo info;
    ASSERT_EQ(findSurfIntDirs(c.first, uvs[0], c.second, uvs[1], &pntVecs, &dirs, &info), ERR_SUCCESS);
    // The loop below indexes both arrays up to the expected count, so a wrong size has to end the
    // test here.
    ASSERT_EQ(pntVecs.size(), c.count);
    ASSERT_EQ(dirs.size(), c.count);
    EXPECT_EQ(info.tangentIntersection(), c.touch);
    EXPECT_FALSE(info.degenerateIntersection());
    for (int k = 0; k < c.count; ++k)
      for (int i = 0; i < 2; ++i) {
        double const *uv = pntVecs[k].m_pnt[i], *uvDir = pntVecs[k].m_dir[i];
        XYZ tangent;
        EXPECT_EQ(surfaces[i]->evaluateVec(uv, uvDir, tangent), ERR_SUCCESS);
        EXPECT_LT((tangent - XYZ(dirs[k])).length(), 1e-9);
        // A step on one surface stays on the other, where they touch to one order more.
        double const step = 1e-3, ahead[2] = {uv[0] + step * uvDir[0], uv[1] + step * uvDir[1]};
        XYZ pnt;
        double dist = 1;
        surfaces[i]->evaluate(ahead, pnt);
        EXPECT_EQ(surfaces[1 - i]->projectPntToSurf(pnt, UV(), &dist), ERR_SUCCESS);
        // The step of 1e-3 squares to 1e-6 and cubes to 1e-9. Crossing surfaces may part with the
        // square, touching ones with the cube.
        EXPECT_LT(dist, c.touch ? 1e-8 : 2e-6);
      }
  }
}

TEST(SurfaceIntersectionDirections, SurfacesThatAgreeHaveNone) {
  CylSurf const cylinder(X, Y, Z, XYZ(0, 0, 0), 1);
  Owner<Surface> const copy = cylinder.copySurface();
  copy->reverseOrientation();
  UV const uv(1, 2);
  TangentSurfIntInfo info;
  // The reversed copy has opposite normals, yet it covers the same points, so no single direction
  // stands out.
  EXPECT_EQ(findSurfIntDirs(&cylinder, uv, copy.get(), uv, nullptr, nullptr, &info), ERR_SINGULAR);
  EXPECT_TRUE(info.degenerateIntersection());
}

// On a corner of a hollow section a point that is off by 1e-11 turns the normal by as much as here. That is no crossing, but
// between flatter surfaces it is.
TEST(SurfaceIntersectionDirections, RoundedPointsOfSharpBendsStillTouch) {
  // As an angle on the cylinder this is an arc of 0.005 * 2e-9 = 1e-11 at the small radius and of
  // 2e-9 at radius 1.
  double const turn = 2e-9;
  for (double const radius : {0.005, 1.0}) {
    Plane const wall(X, XYZ(radius, 0, 0));
    CylSurf const cylinder(X, Y, Z, XYZ(0, 0, 0), radius);
    UV wallUV;
    ASSERT_EQ(wall.projectPntToSurf(XYZ(radius, 0, 0), wallUV), ERR_SUCCESS);
    TangentSurfIntInfo info;
    EXPECT_EQ(findSurfIntDirs(&cylinder, UV(turn, 0), &wall, wallUV, nullptr, nullptr, &info), ERR_SUCCESS);
    EXPECT_EQ(info.tangentIntersection(), radius < 1);
  }
}

TEST(SurfaceIntersectionDirections, DeviationsGrowWithTheSquareOfTheStep) {
  Plane const wall(X, XYZ(1, 0, 0));
  CylSurf const cylinder(X, Y, Z, XYZ(0, 0, 0), 1);
  double wallUV[2], cylinderUV[2] = {0, 0};
  EXPECT_EQ(wall.projectPntToSurf(XYZ(1, 0, 0), wallUV), ERR_SUCCESS);
  TangentSurfIntInfo info;
  ASSERT_EQ(findSurfIntDirs(&cylinder, cylinderUV, &wall, wallUV, nullptr, nullptr, &info), ERR_SUCCESS);
  // The circle falls away by 0.2² / 2 = 0.02 to second order, and half of that is expected. The
  // other value is zero because the ruling lies in the wall. Taking max and min leaves open which
  // of the two comes first.
  double a = 0, b = 0;
  ASSERT_EQ(info.estimateDeviations(0.2, &a, &b), ERR_SUCCESS);
  EXPECT_NEAR(std::max(a, b), 0.01, 1e-12);  // half of what a circle of radius 1 falls away from its tangent
  EXPECT_NEAR(std::min(a, b), 0, 1e-12);
}

}
