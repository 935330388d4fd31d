/*
 * Minimises a function by its values alone, on a simplex that the private methods share in
 * m_simplex. minimize() builds it from the start and the steps, then alternates sorting, the
 * convergence test and step(). Both step() and hasConverged() rely on that sort: they take the
 * first vertex as the best and the last as the worst.
 */
#include "basalt/solvers/NelderMeadSimplexMethod.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "basalt/containers/Sort.h"

Err NelderMeadSimplexMethod::minimize(double const* start, double const* steps, double const* paramTols,
                                      double valueTol, int maxIts, double* best, double* bestValue) {
  if (m_numVars < 1 || !m_f || !start || !steps || !paramTols) return ERR_BAD_ARGUMENTS;
  std::vector<double> const origin(start, start + m_numVars);
  double ignored;
  // Asked directly, since makeVertex would turn an error into an infinite value and lose the code;
  // the start is therefore evaluated twice.
  if (Err err = m_f(start, &ignored)) return err;
  m_simplex.assign(1, makeVertex(origin));
  for (int i = 0; i < m_numVars; ++i) {
    std::vector<double> x = origin;
    x[i] += steps[i];
    m_simplex.push_back(makeVertex(std::move(x)));
  }

  auto const isBetter = [](Vertex const& a, Vertex const& b) { return a.value < b.value; };
  bool converged = false;
  for (int i = 0;; ++i) {
    stableInsertionSort(m_simplex.begin(), m_simplex.end(), isBetter);
    converged = hasConverged(paramTols, valueTol);
    if (converged || i >= maxIts) break;
    step();
  }
  if (best) std::copy(m_simplex[0].x.begin(), m_simplex[0].x.end(), best);
  if (bestValue) *bestValue = m_simplex[0].value;
  return converged ? ERR_SUCCESS : ERR_FAILURE;
}

// Replaces the worst vertex by a better one on the line through the centre of the others, or else draws all vertices
// towards the best. The factors fall with the number of variables, since a simplex of many dimensions flattens otherwise.
void NelderMeadSimplexMethod::step() {
  // With one variable n is still 2, as 1 would make shrinkage 0 and collapse the simplex onto its
  // best point. Two variables give 2, 0.5 and 0.5; ten give 1.2, 0.7 and 0.9.
  double const n = std::max(m_numVars, 2);
  double const expansion = 1 + 2 / n, contraction = 0.75 - 0.5 / n, shrinkage = 1 - 1 / n;
  std::vector<double> centre(m_numVars);
  for (int k = 0; k < m_numVars; ++k)
    for (int i = 0; i < m_numVars; ++i) centre[i] += m_simplex[k].x[i] / m_numVars;

  Vertex& worst = m_simplex.back();
  double const best = m_simplex.front().value, secondWorst = m_simplex[m_numVars - 1].value;
  Vertex reflected = moveThroughCentre(centre, 1);
  if (reflected.value < best) {
    Vertex expanded = moveThroughCentre(centre, expansion);
    worst = expanded.value < reflected.value ? std::move(expanded) : std::move(reflected);
    return;
  }
  if (reflected.value < secondWorst) {
    worst = std::move(reflected);
    return;
  }
  // A positive factor lands beyond the centre, a negative one between the centre and the worst
  // vertex: with centre 0, worst 1 and contraction 0.5, at -0.5 or 0.5.
  Vertex contracted = moveThroughCentre(centre, reflected.value < worst.value ? contraction : -contraction);
  if (contracted.value < std::min(reflected.value, worst.value)) {
    worst = std::move(contracted);
    return;
  }
  for (int k = 1; k <= m_numVars; ++k) {
    std::vector<double> x = m_simplex[k].x;
    for (int i = 0; i < m_numVars; ++i) x[i] = m_simplex[0].x[i] + shrinkage * (x[i] - m_simplex[0].x[i]);
    m_simplex[k] = makeVertex(std::move(x));
  }
}

NelderMeadSimplexMethod::Vertex NelderMeadSimplexMethod::makeVertex(std::vector<double> x) const {
  double value = 0;
  // Infinity sorts refused points last and keeps NaN out of the comparisons, which it would leave
  // without an order.
  if (m_f(x.data(), &value) || std::isnan(value)) value = INFINITY;
  return {std::move(x), value};
}

// The worst vertex, mirrored at the centre for a factor of 1.
NelderMeadSimplexMethod::Vertex NelderMeadSimplexMethod::moveThroughCentre(std::vector<double> const& centre,
                                                                           double factor) const {
  std::vector<double> x = centre;
  for (int i = 0; i < m_numVars; ++i) x[i] += factor * (centre[i] - m_simplex.back().x[i]);
  return makeVertex(std::move(x));
}

bool NelderMeadSimplexMethod::hasConverged(double const* paramTols, double valueTol) const {
  Vertex const& best = m_simplex.front();
  // Negated so that infinity minus infinity, which is NaN, doesn't count as converged.
  if (!(m_simplex.back().value - best.value <= valueTol)) return false;
  return std::all_of(m_simplex.begin(), m_simplex.end(), [&](Vertex const& vertex) {
    for (int i = 0; i < m_numVars; ++i)
      if (std::abs(vertex.x[i] - best.x[i]) > paramTols[i]) return false;
    return true;
  });
}
