/*
 * Checks that curves are intersected only inside the parameter intervals asked for, first with an
 * interval on each curve, then with the second one either kept within its bounds or extended.
 * Parameters are expected back only when the result is a crossing.
 */
#include "gnodeutil/DividedSurfIntersectCurvesWrapper.h"

#include <gtest/gtest.h>

#include "pictor/curves/analytic/GLine.h"

namespace {

TEST(DividedSurfIntersectCurvesWrapperTest, OnlyTheIntervalsMeet) {
  GLine const along(XYZ(0, 0, 0), XYZ(4, 0, 0));
  GLine const across(/*bounded=*/false, XYZ(1, -1, 0), XYZ(0, 1, 0));
  // The lines cross at (1, 0, 0), parameter 1 on both, so {2, 4} on the first or {2, 5} on the
  // second misses it. Starting 5e-10 before the bounded line is tolerated, starting 1 before it is
  // refused.
  struct {
    GCurve const* second;
    double first[2], interval[2];
    CompareSetResult result;
  } const cases[] = {
      {&across, {0, 4}, {-5, 5}, CSR_POINTS},  {&across, {2, 4}, {-5, 5}, CSR_DISJOINT},
      {&across, {0, 4}, {2, 5}, CSR_DISJOINT}, {&across, {-5e-10, 4}, {0, 5}, CSR_POINTS},
      {&across, {-1, 4}, {0, 5}, CSR_FAILURE}, {&across, {1, 1}, {0, 5}, CSR_FAILURE},
      {&along, {0, 4}, {0, 4}, CSR_FAILURE},   {nullptr, {0, 4}, {0, 4}, CSR_FAILURE},
  };
  for (auto const& [second, first, interval, result] : cases) {
    SCOPED_TRACE(testing::Message() << first[0] << " " << first[1] << ", " << interval[0] << " " << interval[1]);
    Arr<double> params1, params2;
    EXPECT_EQ(DividedSurfIntersectCurvesWrapper::mockIntersectCurveIntervals(
                  &along, first[0], first[1], second, interval[0], interval[1], &params1, &params2, nullptr, false),
              result);
    ASSERT_EQ(params1.size(), result == CSR_POINTS ? 1 : 0);
    if (result != CSR_POINTS) continue;
    EXPECT_NEAR(params1[0], 1, 1e-9);
    EXPECT_NEAR(params2[0], 1, 1e-9);
  }
  EXPECT_FALSE(across.isBound());

  Arr<double> params;
  // Extended backwards, this line meets the first one at its own parameter -1, outside its bounds.
  GLine const beyond(XYZ(1, 1, 0), XYZ(1, 2, 0));
  for (bool const withinBounds : {false, true})
    EXPECT_EQ(DividedSurfIntersectCurvesWrapper::mockIntersectCurveIntervals(&along, 0, 2, &beyond, withinBounds,
                                                                             &params, nullptr, nullptr, false),
              withinBounds ? CSR_DISJOINT : CSR_POINTS);
}

}
