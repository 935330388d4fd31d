/*
 * Checks how the interpolation helper carries points smoothly through sections at given
 * parameters. Lines and parabolas must come back exactly, other data must pass through its samples
 * without a jump in curvature, and parameters that do not strictly ascend must be refused.
 */
#include "MakeArr.h"
#include "solids/sweptSurfaces/MultiSectionInterpolationHelper.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"

namespace {

Arr<double[3]> sample(Arr<double> const& params, XYZ (*function)(double)) {
  Arr<double[3]> values;
  for (double const t : params) values.append(function(t));
  return values;
}

// Compares two routes with the exact function: evaluate on the values alone, and
// evaluateWithTangents fed by computeTangents.
void expectFollows(Arr<double> const& params, XYZ (*function)(double), XYZ (*derivative)(double)) {
  MultiSectionInterpolationHelper const helper(params);
  ASSERT_TRUE(helper.isConstructed());
  Arr<double[3]> const values = sample(params, function);
  Arr<double[3]> tangents(params.size());
  ASSERT_EQ(helper.computeTangents(values, tangents), ERR_SUCCESS);
  // Starts half a unit before the first section and ends half a unit past the last, so
  // extrapolation is covered too. The bound of 0.6 lets the step at exactly 0.5 past the end run.
  for (double t = params.front() - 0.5; t < params.back() + 0.6; t += 0.25) {
    XYZ pnts[2], derivs[2];
    ASSERT_EQ(helper.evaluate(values, t, pnts[0], derivs[0]), ERR_SUCCESS);
    ASSERT_EQ(helper.evaluateWithTangents(values, tangents, t, pnts[1], derivs[1]), ERR_SUCCESS);
    for (int way = 0; way < 2; ++way) {
      EXPECT_NEAR(vecDist(pnts[way], function(t)), 0, 1e-12) << t;
      EXPECT_NEAR(vecDist(derivs[way], derivative(t)), 0, 1e-12) << t;
    }
  }
}

TEST(MultiSectionInterpolationHelperTest, ReproducesLinesAndParabolas) {
  auto const line = [](double t) { return XYZ(3 - t, 2 * t, 1); };
  auto const lineSlope = [](double) { return XYZ(-1, 2, 0); };
  expectFollows(makeArr({1.0, 3.0}), line, lineSlope);
  auto const parabola = [](double t) { return XYZ(t * t, 1 - 2 * t * t, t); };
  auto const parabolaSlope = [](double t) { return XYZ(2 * t, -4 * t, 1); };
  // Three sections are the fewest that determine a parabola, and the uneven spacing shows that the
  // spans' lengths are taken into account.
  expectFollows(makeArr({0.0, 1.0, 3.0}), parabola, parabolaSlope);
  expectFollows(makeArr({-1.0, 0.5, 0.75, 3.0, 4.0}), parabola, parabolaSlope);
}

TEST(MultiSectionInterpolationHelperTest, BendsSmoothlyThroughSections) {
  Arr<double> const params = makeArr({0.0, 1.0, 1.5, 4.0});
  MultiSectionInterpolationHelper const helper(params);
  Arr<double[3]> const values = sample(params, [](double t) { return XYZ(std::sin(3 * t), std::exp(-t), 0); });
  constexpr double STEP = 1e-5;
  // Only the inner sections, at 1 and 1.5, have a span on both sides.
  for (int i = 1; i < 3; ++i) {
    XYZ pnts[3], slopes[3];
    for (int k = 0; k < 3; ++k)
      ASSERT_EQ(helper.evaluate(values, params[i] + (k - 1) * STEP, pnts[k], slopes[k]), ERR_SUCCESS);
    EXPECT_NEAR(vecDist(pnts[1], values[i]), 0, 1e-12);
    // Each slope difference over STEP estimates the second derivative on one side of the section,
    // so a curvature jump above 0.01 fails. A slope jump of 1e-6 would already show up as 0.1.
    EXPECT_NEAR(vecDist(slopes[1] - slopes[0], slopes[2] - slopes[1]) / STEP, 0, 1e-2);
  }
}

TEST(MultiSectionInterpolationHelperTest, RefusesParametersThatDoNotAscend) {
  for (auto const& params : {makeArr({0.0}), makeArr({0.0, 1.0, 1.0}), makeArr({0.0, 2.0, 1.0})}) {
    DbgReportCapture const reports;
    MultiSectionInterpolationHelper const helper(params);
    EXPECT_FALSE(helper.isConstructed());
    // Counted before evaluate is called, so the single report comes from construction.
    EXPECT_EQ(reports.get().size(), 1);
    XYZ pnt;
    EXPECT_EQ(helper.evaluate(Arr<double[3]>(params.size()), 0.5, pnt, nullptr), ERR_BAD_ARGUMENTS);
  }
}

}
