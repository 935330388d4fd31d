#include "basalt/solvers/NewtonSolver.h"

#include <algorithm>
#include <cmath>

namespace {

// Largest |value| of a solution, relative to the scale. Quadratic convergence usually reaches the first bound; values
// whose own rounding keeps them above it are taken at the second, once they stop falling.
constexpr double SOLVED = 1e-14;
constexpr double ACCEPTABLE = 1e-10;

double largestMagnitude(Arr<double> const& values) {
  double largest = 0;
  for (double value : values) {
    if (!std::isfinite(value)) return INFINITY;
    largest = std::max(largest, std::abs(value));
  }
  return largest;
}

}

NewtonSolver::NewtonSolver(int numVars, int numEqns, int maxNumIts, int maxHalvings)
    : m_numVars(numVars), m_numEqns(numEqns), m_maxNumIts(maxNumIts), m_maxHalvings(maxHalvings) {}

void NewtonSolver::setSize(int numVars, int numEqns) {
  m_numVars = numVars;
  m_numEqns = numEqns;
}

Err NewtonSolver::solve(Arr<double> const& start, Arr<double>* result, void*, void*, void*, MatrixRankType* rank) {
  m_rank = MRT_FULL;
  m_vars = start;
  Err const err = iterate();
  if (!err && rank) findRankAtSolution();
  if (rank) *rank = m_rank;
  if (!err && result) *result = m_vars;
  return err;
}

Err NewtonSolver::iterate() {
  if (m_vars.size() != m_numVars) return ERR_BAD_ARGUMENTS;
  if (Err err = evalResidual()) return err;

  bool stopsFalling = false;
  for (int numIts = 0; m_residual > SOLVED * m_scale; ++numIts) {
    if (numIts >= m_maxNumIts || stopsFalling) {
      if (m_residual <= ACCEPTABLE * m_scale) return ERR_SUCCESS;
      if (numIts >= m_maxNumIts) return ERR_FAILURE;
    }
    double const before = m_residual;
    if (Err err = takeStep()) return err;
    stopsFalling = m_residual > before / 2;
  }
  return ERR_SUCCESS;
}

Err NewtonSolver::evalResidual() {
  m_values.resize(m_numEqns);
  double scale = 0;
  if (Err err = eval(m_vars, &m_values, nullptr, &scale)) return err;
  // At least 1: near the origin the quantities vanish, and their scale with them. Never that of an earlier place: a step
  // may have gone far out.
  m_scale = std::isfinite(scale) ? std::max(1.0, scale) : 1;
  m_residual = largestMagnitude(m_values);
  return ERR_SUCCESS;
}

Err NewtonSolver::evalJacobian() {
  m_jacobian.resize(m_numEqns, m_numVars);
  return eval(m_vars, nullptr, &m_jacobian, nullptr);
}

Err NewtonSolver::takeStep() {
  if (Err err = evalJacobian()) return err;
  if (Err err = solveLinearEquationSystem(m_jacobian, m_values, &m_deltas, &m_rank)) return err;
  double const before = m_residual;
  m_varsBeforeStep = m_vars;
  for (int numHalvings = 0;; ++numHalvings) {
    subtractDeltasFromVars(m_deltas, &m_vars);
    if (Err err = evalResidual()) return err;
    if (m_residual <= 2 * before || numHalvings >= m_maxHalvings) return ERR_SUCCESS;
    for (double& delta : m_deltas) delta /= 2;
    m_vars = m_varsBeforeStep;
  }
}

Err NewtonSolver::solveLinearEquationSystem(Matrix const& jacobian, Arr<double> const& values, Arr<double>* deltas,
                                            MatrixRankType* rank) {
  bool singular = false;
  if (Err err = solveOrLsq(jacobian, values, deltas, &singular)) return err;
  if (rank) *rank = singular ? MRT_SUBMAXIMAL : MRT_FULL;
  return ERR_SUCCESS;
}

void NewtonSolver::subtractDeltasFromVars(Arr<double> const& deltas, Arr<double>* x) {
  double* var = x->data();
  for (double delta : deltas) *var++ -= delta;
}

// A point where the equations hold but have no derivatives is no regular solution either.
void NewtonSolver::findRankAtSolution() {
  if (evalJacobian() || solveLinearEquationSystem(m_jacobian, m_values, &m_deltas, &m_rank)) m_rank = MRT_SUBMAXIMAL;
}

double NewtonSolver::maxScaledCoordinateOfVectors(double const* a, double const* b, int n, double const* weights) {
  double largest = 0;
  for (int i = 0; i < n; ++i) {
    double const coordinate = b ? std::max(std::abs(a[i]), std::abs(b[i])) : std::abs(a[i]);
    largest = std::max(largest, weights ? coordinate * std::abs(weights[i]) : coordinate);
  }
  return largest;
}
