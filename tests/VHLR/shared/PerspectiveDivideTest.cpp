/*
 * Checks the perspective divide and its inverse, the cutting of boxes at a plane, and the
 * correction of parameters along a polyline for depth. The points are given in view coordinates,
 * where depth grows towards negative z.
 */
#include "VHLR/shared/PerspectiveDivide.h"

#include <gtest/gtest.h>

#include "basalt/Geometry.h"

namespace {

TEST(PerspectiveDivideTest, GoesThereAndBack) {
  struct Case {
    double z, factor;
  };
  // The factor is -1000 / z, so points at z = -1000 stay where they are, and z itself is kept for
  // the way back.
  for (Case const c : {Case{-1000, 1}, {-2000, 0.5}, {-10, 100}}) {
    XYZ pnt(4, 6, c.z);
    perspectiveDivide(pnt);
    EXPECT_TRUE(almostEqual(pnt, {4 * c.factor, 6 * c.factor, c.z}));
    perspectiveUndivide(pnt);
    EXPECT_TRUE(almostEqual(pnt, {4, 6, c.z}));
  }
}

TEST(PerspectiveDivideTest, BoxesAreCutInFrontOfTheEye) {
  XYZ const pnt(0, 0, -1000), normal(0, 0, -1);
  double box[6] = {-1, -2, -2000, 1, 2, 500};  // reaches behind the eye
  ASSERT_TRUE(projectBoxInFrontOfPlane(box, pnt, normal));
  EXPECT_TRUE(vecAlmostEqual(box, XYZ(-1, -2, -2000)) && vecAlmostEqual(box + 3, XYZ(1, 2, -1000)));
  // This box lies wholly on the near side of z = -1000, so nothing is left to project.
  double behind[6] = {-1, -2, -900, 1, 2, 500};
  EXPECT_FALSE(projectBoxInFrontOfPlane(behind, pnt, normal));
}

TEST(PerspectiveDivideTest, ParametersFollowTheDepth) {
  Arr<double[3]> pnts(3);
  XYZ const view[3] = {{0, 0, -1000}, {3000, 0, -3000}, {3000, 1, -3000}};
  for (int i = 0; i < 3; ++i) std::copy_n(&view[i].x, 3, pnts[i]);
  Arr<double> params;
  for (double const t : {0., 0.25, 0.5, 0.75, 1.}) params.append(t);
  // Each side takes half of the parameter range. The second one has the same depth throughout, so
  // 0.75 stays as it is.
  perspectiveCorrectParams(pnts, params);
  // The middle of the first side as it is seen, x/w = 0.5, lies where x = -z / 2: a quarter of the way.
  double const expected[5] = {0, 0.125, 0.5, 0.75, 1};
  for (int i = 0; i < 5; ++i) EXPECT_NEAR(params[i], expected[i], 1e-12) << i;
}

}
