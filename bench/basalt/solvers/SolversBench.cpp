/*
 * Times the Newton solver on a small system with a known solution, solveOrLsq on singular matrices
 * and polyEqnRoots on a quartic. Coupled supplies the equations. One benchmark builds a solver for
 * each solve and another keeps one, so comparing them shows the cost of setting a solver up.
 */
#include <benchmark/benchmark.h>

#include "basalt/solvers/NewtonSolver.h"
#include "basalt/solvers/Roots.h"

namespace {

// x_i^2 + sum of all others = constant: cheap equations, so that the solver itself is measured.
class Coupled : public NewtonSolver {
 public:
  explicit Coupled(int size) : NewtonSolver(size, size, 10, 2), m_size(size) {}

  Err eval(Arr<double> const& vars, Arr<double>* values, Matrix* jacobian, double* scale) override {
    double const* x = vars.data();
    double sum = 0;
    for (int i = 0; i < m_size; ++i) sum += x[i];
    // All ones is a solution, as 4 + n - 1 - n - 3 = 0. At the start value 1.2 with n = 2 each
    // equation gives 5.76 + 2.4 - 1.2 - 2 - 3 = 1.96. Each output is filled only if its pointer is
    // not null.
    for (int i = 0; values && i < m_size; ++i) values->data()[i] = 4 * x[i] * x[i] + sum - x[i] - m_size - 3;
    for (int i = 0; jacobian && i < m_size; ++i)
      for (int j = 0; j < m_size; ++j) (*jacobian)[i][j] = i == j ? 8 * x[i] : 1;
    if (scale) *scale = 4;
    return ERR_SUCCESS;
  }

 private:
  int m_size;
};

// As most callers do: a solver on the stack for each point. Four steps from here.
void newtonSolveOnce(benchmark::State& state) {
  int const size = static_cast<int>(state.range(0));
  Arr<double> x(size);
  for (auto _ : state) {
    // solve writes its answer into x, so without this reset the next pass would start at the
    // solution and have almost nothing to do.
    for (double& value : x) value = 1.2;
    Coupled solver(size);
    if (solver.solve(x, &x)) state.SkipWithError("not converged");
  }
}
BENCHMARK(newtonSolveOnce)->Arg(1)->Arg(2)->Arg(3)->Arg(4)->Arg(6);

// As marching correctors do.
void newtonSolveAgain(benchmark::State& state) {
  int const size = static_cast<int>(state.range(0));
  Arr<double> x(size);
  Coupled solver(size);
  for (auto _ : state) {
    for (double& value : x) value = 1.2;
    if (solver.solve(x, &x)) state.SkipWithError("not converged");
  }
}
BENCHMARK(newtonSolveAgain)->Arg(2)->Arg(4);

// Parallel curves lead to these all the time.
void singularSystem(benchmark::State& state) {
  int const size = static_cast<int>(state.range(0));
  Matrix m(size, size);
  Arr<double> rhs(size), x;
  for (int i = 0; i < size; ++i) {
    rhs[i] = i;
    for (int j = 0; j < size; ++j) m[i][j] = i + j;  // rank 2
  }
  // For size 2 the matrix i + j is {{0, 1}, {1, 2}} with determinant -1, which is regular.
  // Clearing the second column leaves rank 1.
  if (size == 2) m[1][1] = 0, m[0][1] = 0;
  for (auto _ : state) {
    benchmark::DoNotOptimize(solveOrLsq(m, rhs, &x));
    benchmark::DoNotOptimize(x.data());
  }
}
BENCHMARK(singularSystem)->Arg(2)->Arg(4)->Arg(6);

void quarticRoots(benchmark::State& state) {
  // Read with the constant term first, this is (x - 1)(x - 2)(x - 3)(x - 4), so the roots are real
  // and distinct.
  double const coeffs[] = {24, -50, 35, -10, 1};
  std::complex<double> roots[4];
  int count;
  for (auto _ : state) {
    if (polyEqnRoots(4, coeffs, roots, &count)) state.SkipWithError("no roots");
    benchmark::DoNotOptimize(roots);
  }
}
BENCHMARK(quarticRoots);

}
