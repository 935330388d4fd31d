// Minimisation without derivatives.
#pragma once

#include <functional>
#include <vector>

#include "basalt/Codes.h"

// Moves a simplex of numVars + 1 points downhill. Slow, but it needs only values, and they may have kinks.
class NelderMeadSimplexMethod {
 public:
  using Function = std::function<Err(double const* x, double* value)>;

  NelderMeadSimplexMethod(int numVars, Function f) : m_numVars(numVars), m_f(std::move(f)) {}

  // The first simplex is the start and, for each variable, the start moved by its signed step. Ends when the simplex is
  // within paramTols in each variable and its values within valueTol; ERR_FAILURE: not within maxIts steps, the outputs
  // hold the best point so far. A start that the function refuses ends it with that error; other points that it refuses
  // are only avoided.
  Err minimize(double const* start, double const* steps, double const* paramTols, double valueTol, int maxIts,
               double* best, double* bestValue);

 private:
  struct Vertex {
    std::vector<double> x;
    double value = 0;
  };

  Vertex makeVertex(std::vector<double> x) const;
  Vertex moveThroughCentre(std::vector<double> const& centre, double factor) const;
  void step();
  bool hasConverged(double const* paramTols, double valueTol) const;

  int m_numVars;
  Function m_f;
  std::vector<Vertex> m_simplex;  // best first
};
