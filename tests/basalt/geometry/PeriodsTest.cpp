/*
 * Checks how putInRange shifts a value by whole periods into a window around a middle, and how
 * angleBetween tests an angle against a range that may run through the full turn. Both are driven
 * by tables of cases that also probe the tolerances close to the limits.
 */
#include "basalt/geometry/Periods.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Codes.h"

namespace {

TEST(Periods, putInRangeKeepsBothEndsOfTheWindow) {
  struct Case {
    double value, expected;
    int added;
    bool ambiguous;
  };
  // The window is [-1, 3].
  for (auto const& [value, expected, added, ambiguous] : {
           Case{0, 0, 0, false},
           Case{-1, -1, 0, true},
           Case{3, 3, 0, true},
           Case{3 + 1e-12, 3 + 1e-12, 0, true},  // rounding doesn't move it
           Case{3 + 1e-10, -1 + 1e-10, -1, true},
           Case{3 - 2e-9, 3 - 2e-9, 0, false},
           Case{-1 - 1e-10, 3 - 1e-10, 1, true},
           Case{3.5, -0.5, -1, false},
           Case{7, 3, -1, true},  // the fewest periods lead to the nearer end
           Case{-5, -1, 1, true},
           Case{-9, -1, 2, true},
           Case{4002, 2, -1000, false},
       }) {
    SCOPED_TRACE(value);
    int periodsAdded = 99;
    // Starts as the opposite of what is expected, so an output that isn't written fails the test.
    bool isAmbiguous = !ambiguous;
    // The middle 1 and the period 4 give the window 1 - 2 to 1 + 2; 4002 needs 1000 periods less
    // to become 2. A value that isn't shifted must come back exactly, hence the tolerance 0.
    EXPECT_NEAR(putInRange(value, 1, 4, &periodsAdded, &isAmbiguous), expected, added ? 1e-14 : 0);
    EXPECT_EQ(periodsAdded, added);
    EXPECT_EQ(isAmbiguous, ambiguous);
  }
}

TEST(Periods, putInRangeLeavesWhatHasNoWindow) {
  struct Case {
    double value, period;
  };
  for (auto const& [value, period] : {Case{5, 0}, Case{5, -1}, Case{INFINITY, 1}, Case{UNSET_DOUBLE, 1}}) {
    int periodsAdded = 99;
    bool ambiguous = false;
    EXPECT_EQ(putInRange(value, 0, period, &periodsAdded, &ambiguous), value);
    EXPECT_EQ(periodsAdded, 0);
    EXPECT_TRUE(ambiguous);
  }
  EXPECT_TRUE(std::isnan(putInRange(NAN, 0, 1)));
}

TEST(Periods, angleBetweenWraps) {
  struct Case {
    double a, b, angle;
    bool expected;
  };
  // Equal ends mean a single angle, while ends a full turn apart span the circle: 4 lies outside 1
  // to 1 but inside 1 to 1 + TWO_PI.
  for (auto const& [a, b, angle, expected] : {
           Case{1, 2, 1.5, true},
           Case{1, 2, 2.5, false},
           Case{2, 1, 1.5, false},  // from 2 through the turn to 1
           Case{2, 1, 0, true},
           Case{1, 2, 1.5 - 3 * TWO_PI, true},
           Case{1, 1, 1, true},
           Case{1, 1, 4, false},
           Case{1, 1 + TWO_PI, 4, true},
           Case{1, 2, 2 + 0.5e-6, true},
           Case{1, 2, 1 - 0.5e-6, true},
           Case{1, 2, 1 - 2e-6, false},
       }) {
    EXPECT_EQ(angleBetween(a, b, angle, 1e-6), expected) << a << ' ' << b << ' ' << angle;
  }
}

}
