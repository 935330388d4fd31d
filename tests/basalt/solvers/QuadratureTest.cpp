/*
 * Integrates functions whose exact integrals are known and checks the results, the returned codes
 * and the number of evaluations, which the integrand counts itself.
 */
#include "basalt/solvers/Quadrature.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Codes.h"

namespace {

// A smooth, a kinked and a jumping component, or the first alone. Refuses parameters from m_end on.
struct Integrand : crs::Closure2<double, double*, int> {
  int operator()(double t, double* values) const override {
    ++m_numCalls;
    if (t >= m_end) return ERR_OUTSIDE;
    values[0] = m_factor * std::sin(t) * std::sin(t);
    // Only one component is written here, so the smooth tests can pass a result array of length 1.
    if (m_isSmooth) return 0;
    values[1] = std::abs(t - 1);
    values[2] = t < 0.3 ? 1 : 2;
    return 0;
  }
  bool m_isSmooth = false;
  double m_factor = 1;
  double m_end = INFINITY;
  mutable int m_numCalls = 0;
};

TEST(Quadrature, integratesToTheTolerance) {
  Integrand f;
  double result[3];
  EXPECT_EQ(integrate(f, 3, 0, 4, result, 1e-8), 0);
  EXPECT_NEAR(result[0], 2 - std::sin(8) / 4, 1e-8);
  // Over [0, 4] the kinked part gives 1/2 + 9/2 = 5 and the jumping part 0.3 * 1 + 3.7 * 2 = 7.7.
  EXPECT_NEAR(result[1], 5, 1e-8);
  EXPECT_NEAR(result[2], 7.7, 1e-8);

  double backwards[3];
  EXPECT_EQ(integrate(f, 3, 4, 0, backwards, 1e-8), 0);
  EXPECT_NEAR(backwards[2], -7.7, 1e-8);
}

TEST(Quadrature, smoothFunctionsAreCheap) {
  Integrand f;
  f.m_isSmooth = true;
  double result[1];
  EXPECT_EQ(integrate(f, 1, 0, 3, result, 1e-6), 0);
  EXPECT_EQ(f.m_numCalls, 15);
}

// Rounding alone is above the tolerance.
TEST(Quadrature, largeValuesAreIntegratedAsFarAsTheyGo) {
  Integrand f;
  f.m_isSmooth = true;
  f.m_factor = 1e12;
  double result[1];
  EXPECT_EQ(integrate(f, 1, 0, 4, result, 1e-6), 0);
  EXPECT_NEAR(result[0] / 1e12, 2 - std::sin(8) / 4, 1e-12);
  EXPECT_LT(f.m_numCalls, 1000);
}

TEST(Quadrature, saysWhatWentWrong) {
  Integrand f;
  double result[3];
  EXPECT_EQ(integrate(f, 3, 0, 4, result, 0), 1);  // no jump is found that exactly
  // The result is filled in even when the tolerance is missed.
  EXPECT_NEAR(result[2], 7.7, 1e-12);
  // The end lies inside the interval, so the integrand's own code must come back unchanged.
  f.m_end = 3.9;
  EXPECT_EQ(integrate(f, 3, 0, 4, result, 1e-8), ERR_OUTSIDE);
}

}
