#include "Triangulation/delaunay/MeshSteps.h"

#include <gtest/gtest.h>

namespace {

TEST(MeshSteps, BoundAspectRatioByAngle) {
  double const degree = PI / 180;
  struct {
    double angle, ratio;
    Err err;
  } const cases[] = {
      {0, 1000, ERR_SUCCESS},        {0.01 * degree, 1000, ERR_SUCCESS}, {30 * degree, 1.7320508, ERR_SUCCESS},
      {60 * degree, 1, ERR_SUCCESS}, {91 * degree, 1000, ERR_SUCCESS},   {-1, 1000, ERR_BAD_ARGUMENTS},
  };
  for (auto const& [angle, expected, err] : cases) {
    double ratio = 0;
    EXPECT_EQ(getAspectRatioForMinAngle(angle, &ratio), err) << angle;
    EXPECT_NEAR(ratio, expected, 1e-6) << angle;
  }
}

}
