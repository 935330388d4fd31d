// Nearest points on surfaces by Newton's method, and the split of vectors into parameter directions.
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "Surface";

namespace {

// Finds where the distance from a point to the surface is stationary. The unknowns are scaled by the lengths of the
// first derivatives at the start, so that steps in both directions compare.
class ProjectionPointOnSurfaceSolver : public NewtonSolver {
 public:
  ProjectionPointOnSurfaceSolver() : NewtonSolver(2, 2, SHORT_RUN, 2) {}

  // D1 belongs to the start. A second, longer run begins there when the first doesn't converge.
  Err project(Surface const& surface, double const* target, double const* start, double const (*D1)[3], double* uv) {
    m_surface = &surface;
    m_target = target;
    m_start.resize(2);
    for (int i = 0; i < 2; ++i) {
      double const length = vecLength(D1[i]);
      m_scales[i] = length < DOUBLE_EPS ? 1 : length;
      m_start[i] = start[i] * m_scales[i];
    }
    setMaxNumIts(SHORT_RUN);
    if (solve(m_start, &m_solution)) {
      setMaxNumIts(LONG_RUN);
      if (Err const err = solve(m_start, &m_solution)) return err;
    }
    for (int i = 0; i < 2; ++i) uv[i] = m_solution[i] / m_scales[i];
    return ERR_SUCCESS;
  }

  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override {
    double const su = m_scales[0], sv = m_scales[1];
    double const uv[2] = {x[0] / su, x[1] / sv};
    double P[3], D1[2][3], D2[2][2][3], gap[3];
    m_surface->evaluate(uv, P, D1, jacobian ? D2 : nullptr);
    vecSub(P, m_target, gap);
    if (values) {
      (*values)[0] = vecDot(gap, D1[0]) / su;
      (*values)[1] = vecDot(gap, D1[1]) / sv;
    }
    if (jacobian) {
      (*jacobian)[0][0] = (vecDot(gap, D2[0][0]) + vecDot(D1[0], D1[0])) / (su * su);
      (*jacobian)[0][1] = (*jacobian)[1][0] = (vecDot(gap, D2[0][1]) + vecDot(D1[1], D1[0])) / (su * sv);
      (*jacobian)[1][1] = (vecDot(gap, D2[1][1]) + vecDot(D1[1], D1[1])) / (sv * sv);
    }
    if (scale)
      *scale = std::max(maxScaledCoordinateOfVectors(P, m_target, 3, D1[0]) / su,
                        maxScaledCoordinateOfVectors(P, m_target, 3, D1[1]) / sv);
    return ERR_SUCCESS;
  }

 private:
  static constexpr int SHORT_RUN = 10, LONG_RUN = 50;

  double const* m_target = nullptr;
  Surface const* m_surface = nullptr;
  double m_scales[2] = {1, 1};
  Arr<double> m_start, m_solution;
};

// At a pole the coordinate that doesn't move the point is free: it is brought into the envelope.
void clampFreeCoordinate(Surface const& surface, int i, double* uv) {
  Envelope env;
  if (surface.getEnvelope(&env)) return;
  if (uv[i] < env[0][i] - DOUBLE_EPS) uv[i] = env[0][i];
  if (uv[i] > env[1][i] + DOUBLE_EPS) uv[i] = env[1][i];
}

}

Err Surface::projectPntToSurfByNewton(double const* pnt, double const* start, double* uv, double* dist) const {
  if (dist) *dist = UNSET_DOUBLE;
  if (!pnt || !start || !uv)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Surface::projectPntToSurfByNewton.");

  double const from[2] = {start[0], start[1]};  // start and uv may be one array
  double P[3], D1[2][3];
  evaluate(from, P, D1);
  double const gap = vecDist(P, pnt);
  if (gap <= DOUBLE_EPS) {
    uv[0] = from[0];
    uv[1] = from[1];
    if (dist) *dist = gap;
    return isSingularPoint(uv) ? ERR_SINGULAR : ERR_SUCCESS;
  }

  // Kept, so that it allocates only once: no surface projects points while it is evaluated.
  static thread_local ProjectionPointOnSurfaceSolver solver;
  if (solver.project(*this, pnt, from, D1, uv)) return ERR_FAILURE;

  for (int i = 0; i < 2; ++i) {
    double period = 0;
    if (isParamCyclic(i, &period)) uv[i] = putInRange(uv[i], from[i], period);
  }
  auto const measure = [&] {
    if (!dist) return;
    evaluate(uv, P);
    *dist = vecDist(P, pnt);
  };
  measure();
  if (!isSingularPoint(uv, D1)) return ERR_SUCCESS;

  bool const vanishes[2] = {vecLength(D1[0]) < DOUBLE_EPS, vecLength(D1[1]) < DOUBLE_EPS};
  if (vanishes[0] && vanishes[1]) {
    A_WARN(5, "Both coordinates are singular.");
  } else if (vanishes[0] || vanishes[1]) {
    clampFreeCoordinate(*this, vanishes[0] ? 0 : 1, uv);
    measure();
  }
  return ERR_SINGULAR;
}

void Surface::writeFoot(double const* pnt, double const* foot, double* uv, double* dist) const {
  if (uv) std::copy(foot, foot + 2, uv);
  if (dist) {
    double P[3];
    evaluate(foot, P);
    *dist = vecDist(pnt, P);
  }
}

Err Surface::projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const*) const {
  return projectPntToSurf(pnt, uv, dist);
}

namespace {

// At a pole only one parameter direction is left. A vector along it splits; one that leaves the tangent line doesn't.
Err projectVecAtPole(Surface const& surface, double const* uv, double const* vec, double const (*D1)[3], int regular,
                     double* uvVec) {
  double tangent[3], length = 0, normal[3], across[3];
  if (vecUnit(D1[regular], tangent, &length)) return ERR_SINGULAR;
  surface.evaluate(uv, nullptr, nullptr, nullptr, normal);
  if (vecIsNull(normal)) return A_FAIL(ERR_SINGULAR, 5, "Zero normal vector.");
  if (!vecsAreOrthogonal(normal, tangent))
    return A_FAIL(ERR_FAILURE, 5, "Singular or non-orthogonal tangent and normal vectors.");
  if (vecCrossUnit(normal, tangent, across)) return A_FAIL(ERR_SINGULAR, 5, "Singular surface.");
  double const deviation = std::abs(vecDot(vec, across));
  if (deviation > TENTH_DEGREE) return ERR_SINGULAR;
  if (deviation > DOUBLE_EPS)
    A_WARN(5,
           "Vector being projected to singular point lies slightly outside the surface's normal plane; proceeding "
           "anyway.");
  uvVec[1 - regular] = 0;
  uvVec[regular] = vecDot(vec, tangent) / length;
  return ERR_SUCCESS;
}

}

Err Surface::projectVec(double const* uv, double const* vec, double* uvVec, double const (*D1)[3]) const {
  if (uvVec) uvVec[0] = uvVec[1] = 0;
  if (!uv || !vec || !uvVec) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Surface::projectVec.");
  double own[2][3];
  if (!D1) {
    evaluate(uv, nullptr, own);
    D1 = own;
  }
  if (!findVecComponents2(vec, D1[0], D1[1], uvVec)) return ERR_SUCCESS;

  bool const vanishes[2] = {vecIsNull(D1[0]), vecIsNull(D1[1])};
  if (vanishes[0] == vanishes[1]) return ERR_SINGULAR;
  return projectVecAtPole(*this, uv, vec, D1, vanishes[0] ? 1 : 0, uvVec);
}

void Surface::projectForAPI_(XYZ const& pnt, UV* uv, double* distance) const {
  if (projectPntToSurf(pnt, *uv, distance))
    throw InvalidOperationException(getImplementationId(A_SOURCE), "The projection failed.");
}

void Surface::projectGuessedForAPI_(XYZ const& pnt, UV const& guess, UV* uv, double* distance) const {
  if (projectPntToSurfwGuess(pnt, *uv, distance, guess))
    throw InvalidOperationException(getImplementationId(A_SOURCE), "The projection failed.");
}
