/*
 * Drives the Newton solver through small systems built from two function objects, one for the
 * values and one for the Jacobian. The solver calls eval, which fills what is asked for and counts
 * it, so the tests can judge the work done as well as the result. Covered are convergence to
 * rounding, deficient Jacobians, overshooting steps, errors from the equations, and what is left
 * in the outputs after a failure.
 */
#include "MakeArr.h"
#include "basalt/solvers/NewtonSolver.h"

#include <gtest/gtest.h>

#include <cmath>
#include <functional>

namespace {

// Equations and Jacobian from two functions; counts what it is asked for.
class Equations : public NewtonSolver {
 public:
  using Values = std::function<void(double const* x, double* values)>;
  using Jacobian = std::function<void(double const* x, Matrix& jacobian)>;

  Equations(int size, Values values, Jacobian jacobian)
      : NewtonSolver(size, size, 10, 2), m_f(std::move(values)), m_df(std::move(jacobian)) {}

  // An output with a null pointer is not wanted and is skipped. The window is checked before
  // anything is written or counted, so a refused point leaves no trace.
  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override {
    if (std::abs(x[0]) > m_window) return ERR_LEFT_WINDOW;
    if (values) m_f(x.data(), values->data());
    if (values) ++m_numValues;
    if (scale) *scale = std::abs(x[0]);
    if (jacobian) m_df(x.data(), *jacobian);
    if (jacobian) ++m_numJacobians;
    return ERR_SUCCESS;
  }

  double m_window = INFINITY;
  int m_numValues = 0;
  int m_numJacobians = 0;

 private:
  Values m_f;
  Jacobian m_df;
};

// The circle of this radius about the origin and the line x = y. Radius 0 makes the origin a root
// at which the first row of the Jacobian vanishes.
Equations makeCircleAndDiagonal(double radius) {
  return Equations(
      2,
      [=](double const* x, double* f) {
        f[0] = x[0] * x[0] + x[1] * x[1] - radius * radius;
        f[1] = x[0] - x[1];
      },
      [](double const* x, Matrix& j) {
        j[0][0] = 2 * x[0];
        j[0][1] = 2 * x[1];
        j[1][0] = 1;
        j[1][1] = -1;
      });
}

Equations makeOneVariable(double (*f)(double), double (*df)(double)) {
  return Equations(
      1, [=](double const* x, double* v) { v[0] = f(x[0]); }, [=](double const* x, Matrix& j) { j[0][0] = df(x[0]); });
}

TEST(NewtonSolver, convergesToRounding) {
  Equations solver = makeCircleAndDiagonal(5);
  Arr<double> x = makeArr<double>({1, 6});
  MatrixRankType rank = MRT_UNSET;
  // The start and the result are the same array, here and in other tests, so the solver has to
  // cope with that.
  EXPECT_EQ(solver.solve(x, &x, nullptr, nullptr, nullptr, &rank), ERR_SUCCESS);
  EXPECT_NEAR(x[0], 5 / std::sqrt(2), 1e-14);
  EXPECT_NEAR(x[1], 5 / std::sqrt(2), 1e-14);
  EXPECT_EQ(rank, MRT_FULL);
}

TEST(NewtonSolver, takesValuesThatOnlyTheirOwnRoundingKeepsFromZero) {
  // The values never fall below 1e-12, far under the size of what is compared.
  Equations solver =
      makeOneVariable([](double x) { return x - 1 + (x < 1 ? -1e-12 : 1e-12); }, [](double) { return 1.; });
  Arr<double> x = makeArr<double>({3});
  EXPECT_EQ(solver.solve(x, &x), ERR_SUCCESS);
  EXPECT_NEAR(x[0], 1, 1e-11);
  // Waiting for the values to get smaller than 1e-12 would use up all steps; the scale tells the
  // solver that they are small enough.
  EXPECT_LE(solver.m_numValues, 5);
}

TEST(NewtonSolver, aStepThatWentFarCostsNoAccuracy) {
  Equations solver = makeOneVariable([](double x) { return x * x - 2; }, [](double x) { return 2 * x; });
  // From 1e-9 the first full step lands near 1e9, and each later one about halves x, so some
  // thirty are needed to come back.
  solver.setMaxNumIts(50);
  Arr<double> x = makeArr<double>({1e-9});
  EXPECT_EQ(solver.solve(x, &x), ERR_SUCCESS);
  EXPECT_NEAR(x[0], std::sqrt(2), 1e-14);
}

TEST(NewtonSolver, startThatSolvesSucceedsAtOnce) {
  Equations solver = makeCircleAndDiagonal(0);
  Arr<double> x = makeArr<double>({0, 0});
  EXPECT_EQ(solver.solve(x, &x), ERR_SUCCESS);
  EXPECT_EQ(solver.m_numValues, 1);
  EXPECT_EQ(solver.m_numJacobians, 0);

  MatrixRankType rank = MRT_UNSET;
  // Asking for the rank calls for the Jacobian even though the start solves the system. At the
  // origin its rows are (0, 0) and (1, -1), so the rank is 1 of 2.
  EXPECT_EQ(solver.solve(x, &x, nullptr, nullptr, nullptr, &rank), ERR_SUCCESS);
  EXPECT_EQ(rank, MRT_SUBMAXIMAL);
}

TEST(NewtonSolver, handsBackTheErrorOfTheEquations) {
  Equations solver = makeCircleAndDiagonal(5);
  // From (0.1, 0.1) the full step is about 62 in each variable, far beyond this limit. The
  // Jacobian at the start was regular, so the rank is full although the solve fails, and the
  // result keeps even its size.
  solver.m_window = 4;
  Arr<double> result = makeArr<double>({-7});
  MatrixRankType rank = MRT_UNSET;
  // The first step goes far outside.
  EXPECT_EQ(solver.solve(makeArr<double>({0.1, 0.1}), &result, nullptr, nullptr, nullptr, &rank), ERR_LEFT_WINDOW);
  EXPECT_EQ(result[0], -7);
  EXPECT_EQ(rank, MRT_FULL);
}

TEST(NewtonSolver, deficientSystemsTakeTheShortestStep) {
  // Both equations say x + 2 y = 5: every point of a line solves them, the nearest to the start is wanted.
  Equations solver(
      2, [](double const* x, double* f) { f[1] = 3 * (f[0] = x[0] + 2 * x[1] - 5); },
      [](double const*, Matrix& j) {
        j[0][0] = 1, j[0][1] = 2;
        j[1][0] = 3, j[1][1] = 6;
      });
  // The value here is 1 - 6 - 5 = -10. The shortest step that removes it is 10 * (1, 2) / 5 = (2,
  // 4), which leads to (3, 1).
  Arr<double> x = makeArr<double>({1, -3});
  MatrixRankType rank = MRT_UNSET;
  EXPECT_EQ(solver.solve(x, &x, nullptr, nullptr, nullptr, &rank), ERR_SUCCESS);
  EXPECT_NEAR(x[0], 3, 1e-12);
  EXPECT_NEAR(x[1], 1, 1e-12);
  EXPECT_EQ(rank, MRT_SUBMAXIMAL);
}

TEST(NewtonSolver, failsWithTheRankOfTheLastJacobian) {
  struct Case {
    char const* name;
    Equations solver;
    MatrixRankType rank;
  } cases[] = {
      {"no root", makeOneVariable([](double x) { return x * x + 1; }, [](double x) { return 2 * x; }), MRT_FULL},
      {"no derivative", makeOneVariable([](double x) { return x; }, [](double) { return 0.; }), MRT_SUBMAXIMAL},
  };
  for (Case& c : cases) {
    SCOPED_TRACE(c.name);
    Arr<double> x = makeArr<double>({0.7});
    MatrixRankType rank = MRT_UNSET;
    // Failure leaves x at the start but still reports the rank, which tells a missing root from a
    // vanishing derivative.
    EXPECT_EQ(c.solver.solve(x, &x, nullptr, nullptr, nullptr, &rank), ERR_FAILURE);
    EXPECT_EQ(x[0], 0.7);
    EXPECT_EQ(rank, c.rank);
  }
}

TEST(NewtonSolver, halvesStepsThatOvershoot) {
  // The full first step leads to 16, from where ten more would not suffice.
  Equations solver = makeOneVariable([](double x) { return std::exp(x) - 1; }, [](double x) { return std::exp(x); });
  // The step is exp(3) - 1, about 19. Beyond it, where exp(x) is large, a full step takes off
  // barely 1.
  Arr<double> x = makeArr<double>({-3});
  EXPECT_EQ(solver.solve(x, &x), ERR_SUCCESS);
  EXPECT_NEAR(x[0], 0, 1e-14);
}

TEST(NewtonSolver, measuresVectorsForTheScale) {
  double const a[3] = {1, -5, 2}, b[3] = {-3, 4, 0}, weights[3] = {-2, 0, 1};
  EXPECT_EQ(NewtonSolver::maxScaledCoordinateOfVectors(a, nullptr), 5);
  EXPECT_EQ(NewtonSolver::maxScaledCoordinateOfVectors(a, b, 1), 3);
  // Coordinates are multiplied by the size of their weight: -3 with -2 gives 6, while the weight 0
  // hides the -5 and the 4. The call before looks at the first coordinate alone.
  EXPECT_EQ(NewtonSolver::maxScaledCoordinateOfVectors(a, b, 3, weights), 6);
}

}
