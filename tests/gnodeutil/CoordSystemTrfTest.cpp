/*
 * Tests the transform that turns coordinates in one frame into those in another.
 */
#include "gnodeutil/CoordSystemTrf.h"

#include <gtest/gtest.h>

#include "basalt/Geometry.h"

namespace {

TEST(CoordSystemTrfTest, CoordinatesPassFromFrameToFrame) {
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), origin1(10, 0, 0), origin2(0, 5, 0);
  Trf trf;
  ASSERT_EQ(setTrfBetweenCoordSystems(x, y, origin1, y, z, origin2, &trf), ERR_SUCCESS);
  XYZ pnt(1, 2, 3);  // in the world (11, 2, 3)
  trf.transformPoint(pnt);
  // From origin2 the point is (11, -3, 3) away; along y, z and their product x that is (-3, 3,
  // 11).
  EXPECT_TRUE(almostEqual(pnt, XYZ(-3, 3, 11)));
  // Parallel axes span no frame.
  EXPECT_EQ(setTrfBetweenCoordSystems(x, x, origin1, y, z, origin2, &trf), ERR_FAILURE);
  EXPECT_EQ(setTrfBetweenCoordSystems(x, nullptr, origin1, y, z, origin2, &trf), ERR_FAILURE);
}

}
