/*
 * Checks the cubic Hermite basis with its derivatives, and the search for the span of a parameter
 * in an ascending list. The basis is tested by rebuilding a cubic from its ends, also outside 0 to
 * 1.
 */
#include "basalt/solvers/Interpolation.h"

#include <gtest/gtest.h>

namespace {

TEST(Interpolation, hermiteBasisReproducesCubics) {
  auto const f = [](double t) { return ((2 * t - 3) * t + 5) * t - 7; };
  auto const df = [](double t) { return (6 * t - 6) * t + 5; };
  for (double t : {0., 0.3, 1., 1.7}) {
    double value[4], d1[4], d2[4];
    evalHermitePolynomials(t, value, d1, d2);
    // The order of the basis functions: both end values first, then both end derivatives.
    double const ends[4] = {f(0), f(1), df(0), df(1)};
    double sums[3] = {};
    for (int i = 0; i < 4; ++i) {
      sums[0] += value[i] * ends[i];
      sums[1] += d1[i] * ends[i];
      sums[2] += d2[i] * ends[i];
    }
    EXPECT_NEAR(sums[0], f(t), 1e-13);
    EXPECT_NEAR(sums[1], df(t), 1e-13);
    EXPECT_NEAR(sums[2], 12 * t - 6, 1e-13);
  }
}

TEST(Interpolation, findsSpans) {
  Arr<double> params;
  for (double t : {0., 1., 2.5, 2.5, 4.}) params.append(t);
  struct Case {
    double t;
    // Span i runs from parameter i to i + 1. At the double 2.5, above gives 3 and below 1, so the
    // empty span 2 is never the answer. Parameters outside take the first or last span.
    int above, below;
  } const cases[] = {{-3, 0, 0}, {0, 0, 0}, {0.5, 0, 0}, {1, 1, 0}, {2.5, 3, 1}, {3, 3, 3}, {4, 3, 3}, {9, 3, 3}};
  ConstVecAccessorFromArray<double> const accessor(params);
  for (Case const& c : cases) {
    int above = -1, below = -1;
    EXPECT_EQ(findSpanForParameter(accessor, c.t, PS_ABOVE, &above), ERR_SUCCESS);
    EXPECT_EQ(findSpanForParameter(accessor, c.t, PS_BELOW, &below), ERR_SUCCESS);
    EXPECT_EQ(above, c.above) << c.t;
    EXPECT_EQ(below, c.below) << c.t;
  }
  // A single parameter bounds no span.
  params.resize(1);
  int span;
  EXPECT_EQ(findSpanForParameter(ConstVecAccessorFromArray<double>(params), 0, PS_ABOVE, &span), ERR_BAD_ARGUMENTS);
}

}
