/*
 * Solves quadratics, polynomials of higher degree and equations a cos t + b sin t + c = 0, and
 * compares each root with a known one by its index, so the order of the roots is tested too.
 * Coefficients of the polynomials run from the constant up. Double roots, vanishing leading
 * coefficients and equations that hold for every t get cases of their own, since there the count
 * of roots matters as much as their values.
 */
#include "basalt/solvers/Roots.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace {

using Complex = std::complex<double>;

TEST(Roots, solvesQuadratics) {
  struct Case {
    double c0, c1, c2;
    int count;
    double first, second;
  } const cases[] = {
      {-6, 1, 1, 2, -3, 2},         {6, -1, -1, 2, -3, 2}, {1, -1e8, 1, 2, 1e-8, 1e8},  // the small root must not drown in the large one
      {0.01, -0.2, 1, 1, 0.1, 0.1},  // double, although no coefficient is exact
      {1, 0, 1, 0, 0, 0},           {4, -2, 0, 1, 2, 2},   {1, 0, 0, 0, 0, 0},         {0, 0, 0, -1, 0, 0},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(testing::Message() << c.c0 << " + " << c.c1 << " t + " << c.c2 << " t^2");
    // The start values show whether both slots are written: with no root 0 is expected in both,
    // and a single root, such as 2 for 4 - 2t, in each of them.
    double roots[2] = {-99, -99};
    EXPECT_EQ(quadraticEqnRoots(c.c0, c.c1, c.c2, roots), c.count);
    EXPECT_NEAR(roots[0], c.first, 1e-15 * std::abs(c.first));
    EXPECT_NEAR(roots[1], c.second, 1e-15 * std::abs(c.second));
  }
}

// Coefficients of leading * (t - r0) (t - r1) ..., constant first.
std::vector<double> expand(std::vector<Complex> const& roots, double leading = 1) {
  std::vector<Complex> coeffs = {leading};
  for (Complex root : roots) {
    // The insertion multiplies by t and the loop subtracts root times the old coefficients. Going
    // up, coeffs[k + 1] is still the old one: roots 2 and 3 lead from {1} over {-2, 1} to {6, -5,
    // 1}.
    coeffs.insert(coeffs.begin(), 0);
    for (std::size_t k = 0; k + 1 < coeffs.size(); ++k) coeffs[k] -= root * coeffs[k + 1];
  }
  std::vector<double> result;
  // Imaginary parts are dropped, so complex roots must come in conjugate pairs.
  for (Complex c : coeffs) result.push_back(c.real());
  return result;
}

TEST(Roots, solvesPolynomials) {
  Complex const i(0, 1);
  struct Case {
    char const* name;
    std::vector<double> coeffs;
    std::vector<Complex> roots;
    // A rounding error e in the coefficients moves a double root by about sqrt(e), 1e-8 for 1e-16,
    // so such cases get wide tolerances.
    double tol;
  } const cases[] = {
      {"tangent contact", {1, -2, 2, -2, 1}, {-i, i, 1, 1}, 1e-7},
      {"two tangent contacts", expand({-0.1, -0.1, 0.7, 0.7}, 3), {-0.1, -0.1, 0.7, 0.7}, 1e-7},
      {"double roots of one size", {57.19140625, 0, -15.125, 0, 1}, {-2.75, -2.75, 2.75, 2.75}, 1e-6},
      {"the same, off by rounding",
       {0x1.c8aa27bfeb316p-5, -0x1.a8fb566c25a5ep-49, -0x1.e38a9ae2fa053p-2, -0x1.47f18c3d0847p-52, 1},
       {-0.485905559, -0.485905559, 0.485905559, 0.485905559},
       1e-6},
      {"vanishing leading coefficients", {6, -5, 1, 1e-17, 0}, {2, 3}, 1e-14},
      {"far line through a large ring", expand({-9000, -8000, 7000, 9500}), {-9000, -8000, 7000, 9500}, 1e-8},
      {"near roots beside a far one", expand({1, 2, 1e8}), {1, 2, 1e8}, 1e-7},
      {"roots at 0", {0, 0, 0, -2, 1}, {0, 0, 0, 2}, 1e-14},
      {"all roots at 0", {0, 0, 0, 0, 3}, {0, 0, 0, 0}, 0},
      {"pairs", expand({1. - i, 1. + i, 2. - i, 2. + i}), {1. - i, 1. + i, 2. - i, 2. + i}, 1e-13},
      {"rounding of a double root at 0", {0x1p-51, -3e-16, 1}, {0, 0}, 1e-7},
      {"line", {3, 2}, {-1.5}, 0},
      {"sixth degree", expand({-3, -2, -1, 1, 2, 3}), {-3, -2, -1, 1, 2, 3}, 1e-13},
      {"constant", {5, 0, 0}, {}, 0},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    // The nominal degree counts vanishing leading coefficients: {6, -5, 1, 1e-17, 0} is passed
    // with degree 4 and has two roots.
    int const degree = static_cast<int>(c.coeffs.size()) - 1;
    std::vector<Complex> roots(degree);
    int count = -1;
    EXPECT_EQ(polyEqnRoots(degree, c.coeffs.data(), roots.data(), &count), ERR_SUCCESS);
    ASSERT_EQ(count, static_cast<int>(c.roots.size()));
    for (int k = 0; k < count; ++k) {
      EXPECT_LE(std::abs(roots[k] - c.roots[k]), c.tol) << roots[k];
      // A real root must have an imaginary part of exactly 0, however wide the tolerance.
      EXPECT_EQ(roots[k].imag() == 0, c.roots[k].imag() == 0);
    }
  }
  double const zeros[3] = {};
  Complex roots[2];
  int count;
  EXPECT_NE(polyEqnRoots(2, zeros, roots, &count), ERR_SUCCESS);
}

TEST(Roots, solvesTrigonometricEquations) {
  struct Case {
    double a, b, c;
    std::vector<double> roots;
  } const cases[] = {
      {0, 1, 0, {0, PI}},
      {2, 0, -1, {PI / 3, 5 * PI / 3}},
      {0.3, 0.4, -0.5, {std::atan2(4, 3)}},
      {3, -4, 5, {PI - std::atan2(4, 3)}},
      {0.1 * std::cos(2.85), 0.1 * std::sin(2.85), -0.1, {2.85}},
      {-1, -0.0, 1, {TWO_PI}},  // just below the turn, for want of a digit
      {1, 1, 2, {}},
      {0, 0, 1, {}},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(testing::Message() << c.a << " cos t + " << c.b << " sin t + " << c.c);
    Arr<double> roots;
    EXPECT_EQ(linearTrigonometricEqnRoots(c.a, c.b, c.c, &roots), ERR_SUCCESS);
    ASSERT_EQ(roots.size(), static_cast<int>(c.roots.size()));
    for (int k = 0; k < roots.size(); ++k) {
      EXPECT_NEAR(roots[k], c.roots[k], 1e-14);
      // The range is half open, so a root close to 2 pi has to stay below it.
      EXPECT_TRUE(roots[k] >= 0 && roots[k] < TWO_PI);
    }
  }
  Arr<double> roots;
  EXPECT_EQ(linearTrigonometricEqnRoots(0, 0, 0, &roots), ERR_SINGULAR);
}

}
