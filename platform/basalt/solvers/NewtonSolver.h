// Newton's method for systems of equations.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/Arr.h"
#include "basalt/solvers/Matrix.h"

enum MatrixRankType { MRT_UNSET = 0, MRT_FULL = 1, MRT_SUBMAXIMAL = 2 };

// Base of the solvers that refine points, parameters and contacts: a subclass supplies the equations. An object may
// solve any number of times and then allocates nothing more; it belongs to one thread.
class NewtonSolver {
 public:
  // A step that makes things worse is halved at most maxHalvings times.
  NewtonSolver(int numVars, int numEqns, int maxNumIts, int maxHalvings);
  virtual ~NewtonSolver() = default;

  // The equations at x. Each output may be null. `values` and `jacobian` come with their sizes, the latter all zero;
  // `scale` takes the size of the quantities that are compared, against which the values count as small. Values and
  // scale are asked for first, then the Jacobian at the same point, so that derivatives can be kept from one call to
  // the next. An error ends the solve.
  virtual Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) = 0;

  virtual Err solveLinearEquationSystem(Matrix const& jacobian, Arr<double> const& values, Arr<double>* deltas,
                                        MatrixRankType* rank);
  virtual void subtractDeltasFromVars(Arr<double> const& deltas, Arr<double>* x);

  // Iterates from `start`; both arrays may be one. An error of `eval` comes back unchanged, ERR_FAILURE means not
  // converged, and *result is written only on success. *rank is written always: that of the Jacobian at the end.
  Err solve(Arr<double> const& start, Arr<double>* result, void* = nullptr, void* = nullptr, void* = nullptr,
            MatrixRankType* rank = nullptr);

  int getMaxNumIts() const { return m_maxNumIts; }
  void setMaxNumIts(int n) { m_maxNumIts = n; }
  void setSize(int numVars, int numEqns);

  // For the scale of `eval`: the largest |coordinate| of a and b, each times its |weight|. b and weights may be null.
  static double maxScaledCoordinateOfVectors(double const* a, double const* b, int n = 3,
                                             double const* weights = nullptr);

 private:
  Err iterate();
  Err evalResidual();
  Err evalJacobian();
  Err takeStep();
  void findRankAtSolution();

  int m_numVars;
  int m_numEqns;
  int m_maxNumIts;
  int m_maxHalvings;

  // The state of the running solve.
  Arr<double> m_vars;
  Arr<double> m_values;
  Arr<double> m_deltas;
  Arr<double> m_varsBeforeStep;
  Matrix m_jacobian;
  double m_scale = 1;
  double m_residual = 0;
  MatrixRankType m_rank = MRT_FULL;
};
