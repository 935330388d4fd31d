/*
 * Checks a space bounded by up to two planes per axis, built from a box or set up bound by bound
 * on turned axes.
 */
#include "pictor/draw/BoundedSpace.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"

namespace {

TEST(BoundedSpaceTest, PlanesLookIntoTheSpace) {
  double const low[3] = {0, 0, 0}, high[3] = {2, 3, 4};
  BoundedSpace const space(Outline(low, high));
  // Side 0 is the high bound and side 1 the low one. For axis 0 the high plane stands at x = 2
  // with the normal (-1, 0, 0).
  for (int axis = 0; axis < 3; ++axis) {
    for (int side : {0, 1}) {
      XYZ pnt, normal;
      space.getPlane(axis, side, pnt, normal);
      EXPECT_TRUE(almostEqual(normal, XYZ(vecGetBasis(axis)) * (side == 0 ? -1 : 1)));
      EXPECT_DOUBLE_EQ(pnt[axis], side == 0 ? high[axis] : low[axis]);
    }
  }
  Outline box;
  ASSERT_TRUE(space.getOutline(/*unlimited=*/false, &box));
  EXPECT_TRUE(almostEqual(box.getMinimumPoint(), low));
  EXPECT_TRUE(almostEqual(box.getMaximumPoint(), high));
}

TEST(BoundedSpaceTest, InactiveBoundsAreNoLimit) {
  BoundedSpace space;
  double const along[3] = {0.6, 0.8, 0}, across[3] = {-0.8, 0.6, 0}, origin[3] = {10, 0, 0};
  space.setOrig(origin);
  space.setBasis(0, along);
  space.setBasis(1, across);
  EXPECT_TRUE(space.pointInsideBoundedSpace(XYZ(1e9, 0, 0)));
  space.setBoundOffset(0, 0, 5, /*activate=*/true);
  // The bound moves by 5 * 0.6 + 7 * 0 = 3, from 5 to 8 as measured from the origin.
  space.moveBound(0, 0, XYZ(5, 0, 7));  // 3 along the axis
  EXPECT_TRUE(space.pointInsideBoundedSpace(XYZ(origin) + XYZ(along) * 8 + XYZ(across) * 1e6));
  EXPECT_FALSE(space.pointInsideBoundedSpace(XYZ(origin) + XYZ(along) * 8.001));

  Outline box;
  EXPECT_FALSE(space.getOutline(/*unlimited=*/false, &box));
  EXPECT_TRUE(space.getOutline(/*unlimited=*/true, &box));
  // A low bound of 9 above the high bound of 8 leaves no space at all, so even the unlimited
  // outline fails.
  space.setBoundOffset(0, 1, 9, /*activate=*/true);
  EXPECT_FALSE(space.getOutline(/*unlimited=*/true, &box));
}

}
