/*
 * Runs two root finders on functions with known roots and on ones that must fail. Both finders
 * call a virtual function of a derived class, which a small template supplies for either of them.
 * It also counts the calls and can fail beyond a given parameter, so the tests can check the cost
 * and the error codes as well as the root.
 */
#include "basalt/solvers/BracketedRoot.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

namespace {

// Lets either finder evaluate a plain function object. Setting m_end makes the evaluation fail
// beyond that parameter, and solve has to hand that error on as it is.
template <class Base>
class Function : public Base {
 public:
  explicit Function(std::function<double(double)> f) : m_f(std::move(f)) {}
  Err f(double t, double* value) override {
    ++m_numCalls;
    if (t > m_end) return ERR_OFF_CURVE;
    *value = m_f(t);
    return ERR_SUCCESS;
  }

  double m_end = INFINITY;
  int m_numCalls = 0;

 private:
  std::function<double(double)> m_f;
};

TEST(BracketedRoot, findsTheRootFromEitherSide) {
  struct Case {
    char const* name;
    std::function<double(double)> f;
    double a, b, root;
    int maxCalls;
  } const cases[] = {
      {"line", [](double t) { return 3 * t - 1; }, 0, 1, 1. / 3, 5},
      {"smooth", [](double t) { return std::cos(t) - t; }, 0, 1, 0.7390851332151607, 10},
      {"flat at the root", [](double t) { return std::pow(t - 0.3, 9); }, 0, 1, 0.3, 60},
      {"steep at an end", [](double t) { return std::log(t) + 20; }, 1e-12, 1, std::exp(-20), 60},
      {"jump", [](double t) { return t < 0.7 ? -1. : 1e-3; }, 0, 1, 0.7, 60},
      {"zero at an end", [](double t) { return (t - 2) * (t + 5); }, 2, 9, 2, 2},
      {"large parameters", [](double t) { return t - 12345.678; }, 1e4, 2e4, 12345.678, 5},
  };
  for (Case const& c : cases) {
    for (bool reversed : {false, true}) {
      SCOPED_TRACE(c.name);
      Function<BracketedRoot> function(c.f);
      double root = -99;
      EXPECT_EQ(reversed ? function.solve(c.b, c.a, &root) : function.solve(c.a, c.b, &root), ERR_SUCCESS);
      // The tolerance is absolute up to a root of 1 and relative above it, since doubles near
      // 12345 are already about 2e-12 apart.
      EXPECT_NEAR(root, c.root, 1e-14 * std::max(1., c.root));
      EXPECT_LE(function.m_numCalls, c.maxCalls);
    }
  }
}

TEST(BracketedRoot, saysWhyThereIsNoRoot) {
  double root = -99;
  EXPECT_EQ(Function<BracketedRoot>([](double t) { return t * t + 1; }).solve(-1, 1, &root), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(Function<BracketedRoot>([](double t) { return t < 0.5 ? -1 : NAN; }).solve(0, 1, &root), ERR_FAILURE);
  Function<BracketedRoot> cutOff([](double t) { return t - 2; });
  cutOff.m_end = 1;
  EXPECT_EQ(cutOff.solve(0, 3, &root), ERR_OFF_CURVE);
  // The failures that found no usable bracket or lost the function leave the result as it was.
  EXPECT_EQ(root, -99);
  // Too wide for the limit of steps: the best point so far still comes out.
  EXPECT_EQ(Function<BracketedRoot>([](double t) { return t < 0.5 ? -1 : 1; }).solve(-1e30, 1e30, &root),
            ERR_NONE_FOUND);
  EXPECT_NEAR(root, 0.5, 10);
}

TEST(BracketedRoot, otherFinderExtrapolatesFromEndsOfOneSign) {
  struct Case {
    std::function<double(double)> f;
    double a, b, root;
  } const cases[] = {
      {[](double t) { return t * t - 2; }, 2, 0, std::sqrt(2)},
      {[](double t) { return 1 - t; }, 0.25, 0.75, 1},
      {[](double t) { return t == 0 ? 1 : 5e-10; }, 0, 1, 1 + 5e-10},
  };
  for (Case const& c : cases) {
    double root = -99;
    // In the last case the line through (0, 1) and (1, 5e-10) meets zero at 1 / (1 - 5e-10), about
    // 1 + 5e-10, just outside the given ends.
    EXPECT_EQ(Function<FindBracketedRoot>(c.f).go(c.a, c.b, &root), ERR_SUCCESS);
    EXPECT_NEAR(root, c.root, 1e-14);
  }
  double root = -99;
  // A constant gives a level line, which has no zero to extrapolate to.
  EXPECT_EQ(Function<FindBracketedRoot>([](double) { return 1; }).go(0, 1, &root), ERR_FAILURE);
  EXPECT_EQ(root, -99);
}

}
