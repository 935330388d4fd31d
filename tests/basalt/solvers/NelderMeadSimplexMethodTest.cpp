/*
 * Runs the simplex search on functions that are awkward for methods with derivatives: a kink, a
 * curved valley, a forbidden region and six variables of unequal weight. The search sees each
 * function only through a callback that returns an error code and a value. Further checks cover
 * the limit on its work and a start where the function cannot be evaluated.
 */
#include "basalt/solvers/NelderMeadSimplexMethod.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace {

TEST(NelderMeadSimplexMethod, findsMinima) {
  struct Case {
    char const* name;
    std::function<Err(double const*, double*)> f;
    std::vector<double> start, minimum;
  } const cases[] = {
      {"distance with a kink at the minimum",
       [](double const* x, double* value) {
         *value = std::hypot(x[0] - 3, 10 * (x[1] + 1));
         return ERR_SUCCESS;
       },
       {0, 0},
       {3, -1}},
      {"curved valley",
       [](double const* x, double* value) {
         *value = 100 * std::pow(x[1] - x[0] * x[0], 2) + std::pow(1 - x[0], 2);
         return ERR_SUCCESS;
       },
       {-1.2, 1},
       {1, 1}},
      {"minimum beside a forbidden region",
       [](double const* x, double* value) {
         *value = x[0];
         // The value keeps falling inside the forbidden region, so a search that ignored the error
         // code would run on past 2.
         return x[0] < 2 ? ERR_OUTSIDE : ERR_SUCCESS;
       },
       {5},
       {2}},
      {"six variables",
       [](double const* x, double* value) {
         *value = 0;
         for (int i = 0; i < 6; ++i) *value += (i + 1) * std::pow(x[i] - i, 2);
         return ERR_SUCCESS;
       },
       {1, 1, 1, 1, 1, 1},
       {0, 1, 2, 3, 4, 5}},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    int const n = static_cast<int>(c.start.size());
    // The initial steps are negative, which the search has to accept as well.
    std::vector<double> const steps(n, -0.1), tols(n, 1e-8);
    std::vector<double> best(n);
    double bestValue = -1, expected = -2;
    EXPECT_EQ(NelderMeadSimplexMethod(n, c.f).minimize(c.start.data(), steps.data(), tols.data(), 1e-10, 1000,
                                                       best.data(), &bestValue),
              ERR_SUCCESS);
    for (int i = 0; i < n; ++i) EXPECT_NEAR(best[i], c.minimum[i], 1e-6);
    EXPECT_EQ(c.f(best.data(), &expected), ERR_SUCCESS);
    // Exact equality, because the value handed back must belong to the very point handed back and
    // not to another corner of the simplex.
    EXPECT_EQ(bestValue, expected);
  }
}

TEST(NelderMeadSimplexMethod, saysWhenItStopsEarly) {
  double const start = 4, step = 1, tol = 1e-9;
  double best = -1, value = -1;
  NelderMeadSimplexMethod parabola(1, [](double const* x, double* v) { return *v = *x * *x, ERR_SUCCESS; });
  EXPECT_EQ(parabola.minimize(&start, &step, &tol, 1e-9, 3, &best, &value), ERR_FAILURE);
  // Even when the limit of 3 ends the search, the best value so far comes out, already below the
  // 16 at the start.
  EXPECT_LT(value, 16);
  NelderMeadSimplexMethod refused(1, [](double const*, double*) { return ERR_OUTSIDE; });
  // With no valid value at the start there is nothing to improve, so the error of the function
  // itself is returned.
  EXPECT_EQ(refused.minimize(&start, &step, &tol, 1e-9, 3, &best, &value), ERR_OUTSIDE);
}

}
