/*
 * Checks which parameters count as one of n equally spaced values between 0 and 1.
 */
#include "quilts/UniformGrid.h"

#include <gtest/gtest.h>

namespace {

// Four values are 1/3 apart, so 2/3 fits and 0.5 doesn't. Being 1e-8 off is already too much, and
// a single value makes no grid.
TEST(UniformGridTest, ValuesAtEqualSteps) {
  struct {
    int n;
    double t;
    bool isOnGrid;
  } const cases[] = {{1, 0, false}, {2, 1, true}, {4, 2.0 / 3, true}, {4, 0.5, false}, {4, 1.0 / 3 + 1e-8, false}};
  for (auto const& [n, t, isOnGrid] : cases) EXPECT_EQ(isOnUniformGrid(n, t), isOnGrid) << n << " " << t;
}

}
