#include "basalt/solvers/Roots.h"

#include <Eigen/Eigenvalues>
#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "basalt/geometry/Periods.h"

namespace {

constexpr double ROUNDING = 1e-15;          // relative error of a sum of two products
constexpr double NEGLIGIBLE_COEFF = 1e-14;  // relative to the largest
constexpr double DOUBLE_ROOT_NOISE = 1e-6;  // a tangent contact loses half of the digits
constexpr int MAX_DEGREE_ON_STACK = 4;

// The highest power that still counts where the variable has size t; -1 when none does.
int findHighestPower(int degree, double const* coeffs, double t) {
  auto const termSize = [&](int k) { return std::abs(coeffs[k]) * (t == 1 ? 1 : std::pow(t, k)); };
  double largest = 0;
  for (int k = 0; k <= degree; ++k) largest = std::max(largest, termSize(k));
  while (degree >= 0 && !(termSize(degree) > NEGLIGIBLE_COEFF * largest)) --degree;
  return degree;
}

// The size of the largest root, up to a factor of 2 above and of `degree` below.
double estimateLargestRoot(int degree, double const* coeffs) {
  double size = std::abs(coeffs[degree - 1] / coeffs[degree]);
  for (int k = degree - 2; k >= 0; --k) {
    double const ratio = std::abs(coeffs[k] / coeffs[degree]);
    double power = size;
    for (int i = k + 1; i < degree; ++i) power *= size;
    // A power costs more than all the rest.
    if (ratio > 0.99 * power) size = std::max(size, std::pow(ratio, 1.0 / (degree - k)));
  }
  return size;
}

// A leading coefficient that is small in itself may still matter: roots of some thousand raise it to its power.
int findDegree(int degree, double const* coeffs) {
  int const seeming = findHighestPower(degree, coeffs, 1);
  if (seeming <= 0 || seeming == degree) return seeming;
  return findHighestPower(degree, coeffs, std::max(1.0, estimateLargestRoot(seeming, coeffs)));
}

// Scales the variables of a matrix until its rows and columns are about as long as each other: the eigenvalues stay, and
// the small ones no longer drown in the rounding of the large ones.
template <class MatrixType>
void balance(MatrixType& m) {
  constexpr double CLEAR_GAIN = 0.999;        // less may be rounding, which would go to and fro for ever
  auto const diagonal = m.diagonal().eval();  // isn't scaled, and would swallow the rest of its row
  m.diagonal().setZero();
  for (bool changed = true; changed;) {
    changed = false;
    for (int i = 0; i < m.rows(); ++i) {
      double const row = m.row(i).template lpNorm<1>(), column = m.col(i).template lpNorm<1>();
      if (!(row > 0 && column > 0)) continue;
      double const factor = std::ldexp(1.0, (std::ilogb(row) - std::ilogb(column)) / 2);
      if (!(row / factor + column * factor < CLEAR_GAIN * (row + column))) continue;
      m.col(i) *= factor;
      m.row(i) /= factor;
      changed = true;
    }
  }
  m.diagonal() = diagonal;
}

// The eigenvalues of the companion matrix.
template <class MatrixType>
Err findEigenvalues(int degree, double const* coeffs, std::complex<double>* roots) {
  MatrixType companion = MatrixType::Zero(degree, degree);
  for (int k = 0; k < degree; ++k) {
    companion(k, degree - 1) = -coeffs[k] / coeffs[degree];
    if (k > 0) companion(k, k - 1) = 1;
  }
  balance(companion);

  // Between two double roots of one size the search may go round in a circle. They differ in size once all are shifted. Each
  // shift settles 99 of 100 searches, and costs few digits.
  constexpr int MAX_SHIFTS = 4;
  double const step = 8 * companion.norm();
  double shift = 0;
  Eigen::EigenSolver<MatrixType> solver(companion, false);
  for (int i = 0; solver.info() != Eigen::Success; ++i) {
    if (i == MAX_SHIFTS) return ERR_FAILURE;
    shift += step;
    companion.diagonal().array() += step;
    solver.compute(companion, false);
  }
  std::transform(solver.eigenvalues().data(), solver.eigenvalues().data() + degree, roots,
                 [shift](std::complex<double> const& value) { return value - shift; });
  return ERR_SUCCESS;
}

using Complex = std::complex<double>;

// How far a step moves a root, relative to its distance from 0. Exact only between 1e-15 and 1e-12, where the last digits may
// decide whether the root has settled; 0 below and 1 above.
inline double getRelativeStep(Complex const& step, Complex const& root) {
  double const stepSqr = std::norm(step), rootSqr = std::norm(root);
  bool const squaresAreSafe = rootSqr > 1e-200 && rootSqr < 1e200;
  if (squaresAreSafe && stepSqr > 1e-24 * rootSqr) return 1;
  if (squaresAreSafe && stepSqr < 0.9e-30 * rootSqr) return 0;
  return step == 0.0 ? 0 : std::abs(step) / std::abs(root);
}

// All roots at once, each step by Newton's method with the other roots divided out. Single roots settle in a few steps to the
// last digits; false for those that lie too close to each other.
template <int degree>
bool findSingleRoots(double const* coeffs, Complex* roots) {
  constexpr int ENOUGH_STEPS = 16;
  constexpr double SETTLED = 1e-15, APART = 1e-3;
  // Roots at angles that no polynomial with real coefficients has in pairs.
  static std::array<Complex, degree> const starts = [] {
    std::array<Complex, degree> all;
    for (int k = 0; k < degree; ++k) all[k] = std::polar(1.0, TWO_PI * k / degree + 0.4);
    return all;
  }();
  double const size = estimateLargestRoot(degree, coeffs) / 2;
  for (int k = 0; k < degree; ++k) roots[k] = size * starts[k];
  double lastStep = INFINITY;
  for (int i = 0; i < ENOUGH_STEPS; ++i) {
    double greatest = 0;
    for (int k = 0; k < degree; ++k) {
      double const x = roots[k].real(), y = roots[k].imag();
      // The value and its derivative, real and imaginary parts.
      double value[2] = {coeffs[degree], 0}, deriv[2] = {0, 0};
      for (int c = degree - 1; c >= 0; --c) {
        double const d = deriv[0] * x - deriv[1] * y + value[0], v = value[0] * x - value[1] * y + coeffs[c];
        deriv[1] = deriv[0] * y + deriv[1] * x + value[1];
        value[1] = value[0] * y + value[1] * x;
        deriv[0] = d;
        value[0] = v;
      }
      // value / (deriv - value * sum of 1 / (root - other))
      double sum[2] = {0, 0};
      for (int other = 0; other < degree; ++other) {
        if (other == k) continue;
        double const dx = x - roots[other].real(), dy = y - roots[other].imag(), sqr = dx * dx + dy * dy;
        sum[0] += dx / sqr;
        sum[1] -= dy / sqr;
      }
      double const below[2] = {deriv[0] - value[0] * sum[0] + value[1] * sum[1],
                               deriv[1] - value[0] * sum[1] - value[1] * sum[0]};
      double const belowSqr = below[0] * below[0] + below[1] * below[1];
      Complex const step((value[0] * below[0] + value[1] * below[1]) / belowSqr,
                         (value[1] * below[0] - value[0] * below[1]) / belowSqr);
      double const relativeStep = getRelativeStep(step, roots[k]);
      if (!(relativeStep < INFINITY)) return false;
      greatest = std::max(greatest, relativeStep);
      roots[k] -= step;
    }
    // Rounding may keep the last digits moving.
    bool const isSettled = greatest <= SETTLED || (greatest <= 1e-13 && greatest >= lastStep / 2);
    lastStep = greatest;
    if (!isSettled) continue;
    for (int k = 0; k < degree; ++k)
      for (int other = 0; other < k; ++other)
        if (std::norm(roots[k] - roots[other]) <= APART * APART * std::norm(roots[k])) return false;
    return true;
  }
  return false;
}

void makeNearlyRealRootsReal(int count, std::complex<double>* roots) {
  for (int k = 0; k < count; ++k)
    if (std::abs(roots[k].imag()) <= DOUBLE_ROOT_NOISE * (1 + std::abs(roots[k].real()))) roots[k] = roots[k].real();
}

}

int quadraticEqnRoots(double c0, double c1, double c2, double roots[2]) {
  roots[0] = roots[1] = 0;
  if (c2 == 0) {
    if (c1 == 0) return c0 == 0 ? -1 : 0;
    roots[0] = roots[1] = -c0 / c1;
    return 1;
  }
  double const discriminant = c1 * c1 - 4 * c0 * c2;
  if (std::abs(discriminant) <= ROUNDING * std::max(c1 * c1, std::abs(4 * c0 * c2))) {
    roots[0] = roots[1] = -c1 / (2 * c2);
    return 1;
  }
  if (!(discriminant > 0)) return 0;
  // The sum without cancellation gives one root, the product of both the other.
  double const q = -(c1 + std::copysign(std::sqrt(discriminant), c1)) / 2;
  roots[0] = q / c2;
  roots[1] = c0 / q;
  if (roots[0] > roots[1]) std::swap(roots[0], roots[1]);
  return 2;
}

Err polyEqnRoots(int degree, double const* coeffs, std::complex<double>* roots, int* count) {
  if (degree < 0 || !coeffs || !roots || !count) return ERR_BAD_ARGUMENTS;
  if (!std::all_of(coeffs, coeffs + degree + 1, [](double c) { return std::isfinite(c); })) return ERR_BAD_ARGUMENTS;
  degree = findDegree(degree, coeffs);
  if (degree < 0) return ERR_BAD_ARGUMENTS;
  if (degree > MAX_DEGREE_ON_STACK) {
    if (Err const err = findEigenvalues<Eigen::MatrixXd>(degree, coeffs, roots)) return err;
  } else if (degree > 0 && !(degree == 4 && findSingleRoots<4>(coeffs, roots)) &&
             !(degree == 3 && findSingleRoots<3>(coeffs, roots))) {
    constexpr int MAX = MAX_DEGREE_ON_STACK;
    using SmallMatrix = Eigen::Matrix<double, Eigen::Dynamic, Eigen::Dynamic, 0, MAX, MAX>;
    if (Err const err = findEigenvalues<SmallMatrix>(degree, coeffs, roots)) return err;
  }
  makeNearlyRealRootsReal(degree, roots);
  std::sort(roots, roots + degree, [](auto const& a, auto const& b) {
    return a.real() != b.real() ? a.real() < b.real() : a.imag() < b.imag();
  });
  *count = degree;
  return ERR_SUCCESS;
}

Err linearTrigonometricEqnRoots(double a, double b, double c, Arr<double>* roots) {
  if (!roots) return ERR_BAD_ARGUMENTS;
  double const cosine = -c / std::hypot(a, b);  // of the angle from the direction (a, b)
  if (std::isnan(cosine)) return c == 0 ? ERR_SINGULAR : ERR_BAD_ARGUMENTS;
  roots->clear();
  if (std::abs(cosine) > 1 + ROUNDING) return ERR_SUCCESS;
  double const direction = std::atan2(b, a);
  bool const touches = std::abs(cosine) >= 1 - ROUNDING;
  // The arc cosine would turn the last digit of a tangent contact into half of the digits of its place.
  double const angle = std::acos(touches ? std::copysign(1.0, cosine) : cosine);
  roots->append(intoTurn(direction - angle));
  if (!touches) roots->append(intoTurn(direction + angle));
  std::sort(roots->begin(), roots->end());
  return ERR_SUCCESS;
}
