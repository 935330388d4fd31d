/*
 * Sharpens approximate intersections by Newton's method, for three surfaces, two surfaces, or a
 * surface and a curve. Two surfaces are made definite by a plane across their curve: a direct
 * iteration is tried first, then the solver for three surfaces. A surface and a curve are tried in
 * two scalings, and where they merely touch, a solver for tangential contact takes over. The
 * solver classes work on scaled parameters, which are divided back before a surface or curve is
 * evaluated and before results are returned.
 */
#include "intersection/SurfaceRefinement.h"

#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceCurve/TangentContactSolvers.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

// The factor that makes a parameter a length at the start; 1 where the parameter doesn't move the point.
double getLengthOr1(double const* deriv) {
  double const length = vecLength(deriv);
  return length <= DOUBLE_EPS ? 1 : length;
}

// The variables are parameters times the lengths of the derivatives at the start.
class ThreeSurfSolver : public NewtonSolver {
 public:
  // Six unknowns, a uv pair per surface, against six equations: the first point equals the second,
  // and the second the third. The lengths are fixed here, so the solver must exist before its
  // starting vector can be scaled.
  ThreeSurfSolver(Surface const* const* surfaces, double const* const* uvs) : NewtonSolver(6, 6, 10, 2) {
    for (int i = 0; i < 3; ++i) {
      m_surfaces[i] = surfaces[i];
      surfaces[i]->evaluate(uvs[i], nullptr, m_D1[i]);
      for (int k = 0; k < 2; ++k) m_lengths[i][k] = getLengthOr1(m_D1[i][k]);
    }
  }

  double getLength(int surface, int param) const { return m_lengths[surface][param]; }

  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override {
    // A call for the Jacobian alone reuses the derivatives of the last evaluation, so it must
    // follow one at the same x.
    if (values || scale) {
      for (int i = 0; i < 3; ++i) {
        double const uv[2] = {x[2 * i] / m_lengths[i][0], x[2 * i + 1] / m_lengths[i][1]};
        m_surfaces[i]->evaluate(uv, m_pnts[i], m_D1[i]);
      }
    }
    if (values) {
      vecSub(m_pnts[1], m_pnts[0], &(*values)[0]);
      vecSub(m_pnts[2], m_pnts[1], &(*values)[3]);
    }
    if (scale)
      *scale = std::max(maxScaledCoordinateOfVectors(m_pnts[1], m_pnts[0]),
                        maxScaledCoordinateOfVectors(m_pnts[2], nullptr));
    if (!jacobian) return ERR_SUCCESS;
    // Dividing by the lengths is the chain rule for scaled variables: where a derivative has
    // length 50, x is 50 u and the column has length 1 at the start. This keeps unevenly
    // parametrized surfaces comparable.
    for (int k = 0; k < 3; ++k)
      for (int param = 0; param < 2; ++param) {
        (*jacobian)[k][param] = -m_D1[0][param][k] / m_lengths[0][param];
        (*jacobian)[k][2 + param] = m_D1[1][param][k] / m_lengths[1][param];
        (*jacobian)[k + 3][2 + param] = -m_D1[1][param][k] / m_lengths[1][param];
        (*jacobian)[k + 3][4 + param] = m_D1[2][param][k] / m_lengths[2][param];
      }
    return ERR_SUCCESS;
  }

 private:
  Surface const* m_surfaces[3];
  double m_pnts[3][3] = {};
  double m_D1[3][2][3] = {};
  double m_lengths[3][2] = {};
};

// The variables are (t, u, v), each times its factor.
class SurfCurveIntSolver : public NewtonSolver {
 public:
  SurfCurveIntSolver(Surface const* surface, GCurve const* curve)
      : NewtonSolver(3, 3, 10, 2), m_surface(surface), m_curve(curve) {}

  // Writes the parameters only on success, so another attempt with other factors starts from the
  // same guess.
  Err solveFrom(double const (&factors)[3], double* uv, double* t) {
    std::copy(factors, factors + 3, m_factors);
    Arr<double> x(3);
    x[0] = *t * factors[0];
    x[1] = uv[0] * factors[1];
    x[2] = uv[1] * factors[2];
    if (solve(x, &x)) return ERR_FAILURE;
    *t = x[0] / factors[0];
    uv[0] = x[1] / factors[1];
    uv[1] = x[2] / factors[2];
    return ERR_SUCCESS;
  }

  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override {
    // Unlike in ThreeSurfSolver, the constructor evaluates nothing. Values or scale must be asked
    // for before the first Jacobian, whose derivatives would otherwise still be zero.
    if (values || scale) {
      double const uv[2] = {x[1] / m_factors[1], x[2] / m_factors[2]};
      m_curve->evaluate(false, x[0] / m_factors[0], m_curvePnt, m_curveD1);
      m_surface->evaluate(uv, m_surfPnt, m_D1);
    }
    if (values) vecSub(m_curvePnt, m_surfPnt, values->data());
    if (scale) *scale = maxScaledCoordinateOfVectors(m_curvePnt, m_surfPnt);
    if (!jacobian) return ERR_SUCCESS;
    for (int k = 0; k < 3; ++k) {
      (*jacobian)[k][0] = m_curveD1[k] / m_factors[0];
      (*jacobian)[k][1] = -m_D1[0][k] / m_factors[1];
      (*jacobian)[k][2] = -m_D1[1][k] / m_factors[2];
    }
    return ERR_SUCCESS;
  }

 private:
  Surface const* m_surface;
  GCurve const* m_curve;
  double m_factors[3] = {1, 1, 1};
  double m_curvePnt[3] = {}, m_curveD1[3] = {}, m_surfPnt[3] = {}, m_D1[2][3] = {};
};

}

Err intersectThreeSurfsLoc(Surface const* s1, Surface const* s2, Surface const* s3, double* uv1, double* uv2,
                           double* uv3, bool* rankDeficient) {
  if (rankDeficient) *rankDeficient = false;
  if (!s1 || !s2 || !s3 || !uv1 || !uv2 || !uv3)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectThreeSurfsLoc.");
  Surface const* const surfaces[3] = {s1, s2, s3};
  double* const uvs[3] = {uv1, uv2, uv3};
  ThreeSurfSolver solver(surfaces, uvs);
  Arr<double> x(6);
  // The index packs surface and parameter: 3 is the second parameter of the second surface.
  for (int i = 0; i < 6; ++i) x[i] = uvs[i / 2][i % 2] * solver.getLength(i / 2, i % 2);
  MatrixRankType rank = MRT_UNSET;
  // On failure the caller's parameters are still untouched.
  if (solver.solve(x, &x, nullptr, nullptr, nullptr, &rank)) return ERR_FAILURE;
  for (int i = 0; i < 6; ++i) uvs[i / 2][i % 2] = x[i] / solver.getLength(i / 2, i % 2);
  if (rank == MRT_UNSET) A_WARN(8, "NewtonSolver::solve() did not set its pSubmaximalRank output.");
  // The solver succeeded, but its equations were not independent, so the point may not be the only
  // solution nearby.
  if (rankDeficient) *rankDeficient = rank == MRT_SUBMAXIMAL;
  return ERR_SUCCESS;
}

namespace {

// Newton's method where two surfaces cross well: the next place is where their tangent planes meet the plane through
// `middle` across `along`. False: no solution, and the parameters as they were.
bool refineCrossing(Surface const* const (&surfaces)[2], double const* middle, double const* along,
                    double* const (&uvs)[2]) {
  constexpr int MAX_ITERATIONS = 8;
  constexpr double LEAST_SINE = 0.01, SOLVED = 1e-14, ACCEPTABLE = 1e-10;
  // Steps are taken on copies, which reach the caller only once the result is accepted.
  double places[2][2] = {{uvs[0][0], uvs[0][1]}, {uvs[1][0], uvs[1][1]}};
  double gapBefore = UNSET_DOUBLE;
  // One round more than there are useful steps: the last serves to check the place that the eighth
  // step reached.
  for (int i = 0; i <= MAX_ITERATIONS; ++i) {
    double P[2][3], D1[2][2][3], N[2][3], heights[2];
    for (int k = 0; k < 2; ++k) {
      surfaces[k]->evaluate(places[k], P[k], D1[k]);
      vecCross(D1[k][0], D1[k][1], N[k]);
      // At a singular place the derivatives span no plane, and the method gives up.
      if (vecUnit(N[k])) return false;
      // From here on points are relative to the middle, so the plane across the curve passes
      // through the origin.
      vecSub(P[k], middle, P[k]);
      heights[k] = vecDot(N[k], P[k]);
    }
    double const gap = vecDist(P[0], P[1]), scale = 1 + vecLength(middle);
    // A gap under the looser limit is also accepted once a step fails to halve it, since rounding
    // then stops further gain. At scale 1, a gap of 3e-12 after 4e-12 is accepted, but after 1e-9
    // another step follows.
    bool const isSolved = gap <= SOLVED * scale || (gap <= ACCEPTABLE * scale && gap > gapBefore / 2);
    // Meeting surfaces aren't enough: the place must also lie in the plane across, or it could
    // have slid along the curve.
    if (isSolved && std::abs(vecDot(P[0], along)) <= ACCEPTABLE * scale) {
      for (int k = 0; k < 2; ++k) std::copy_n(places[k], 2, uvs[k]);
      return true;
    }
    gapBefore = gap;

    double across[2][3], next[3];
    vecCross(N[1], along, across[0]);
    vecCross(along, N[0], across[1]);
    // Equals the product of along with the cross product of the normals. It shrinks as the
    // surfaces become tangent, and the division below would then throw the next place far off.
    double const sine = vecDot(N[0], across[0]);
    if (!(std::abs(sine) > LEAST_SINE)) return false;
    // The point common to the three planes. With normals along x and y and the curve along z, the
    // sine is 1 and the point is (heights[0], heights[1], 0).
    vecLinCom(heights[0] / sine, across[0], heights[1] / sine, across[1], next);
    for (int k = 0; k < 2; ++k) {
      double step[3], uvStep[2];
      vecSub(next, P[k], step);
      // Both ends of the step lie in the surface's tangent plane, so its components along the two
      // derivatives are the changes of u and v.
      if (findVecComponents2(step, D1[k][0], D1[k][1], uvStep)) return false;
      for (int param = 0; param < 2; ++param) places[k][param] += uvStep[param];
    }
  }
  return false;
}

}

Err refineSurfIntPoint(Surface const* s1, Surface const* s2, double const* uv1, double const* uv2, double* out1,
                       double* out2, bool* coincide, double const* dir) {
  if (coincide) *coincide = false;
  if (!s1 || !s2 || !uv1 || !uv2 || !out1 || !out2) {
    static char const A_SOURCE[] = "SurfaceUtilInternal";
    A_WARN(5, "Invalid input for refineSurfIntPoint.");
    return ERR_BAD_ARGUMENTS;
  }
  // Local copies let the outputs be the same arrays as the inputs. They are written out at once,
  // so a later failure leaves the starting parameters there.
  double refined1[2] = {uv1[0], uv1[1]}, refined2[2] = {uv2[0], uv2[1]};
  auto const write = [&] {
    std::copy(refined1, refined1 + 2, out1);
    std::copy(refined2, refined2 + 2, out2);
  };
  write();
  double P1[3], P2[3], N1[3], N2[3], gap[3];
  s1->evaluate(uv1, P1, nullptr, nullptr, N1);
  s2->evaluate(uv2, P2, nullptr, nullptr, N2);
  vecSub(P2, P1, gap);
  if (vecLength(gap) <= DOUBLE_EPS) {
    // Says that the two given points already met, not that the surfaces coincide.
    if (coincide) *coincide = true;
    return ERR_SUCCESS;
  }

  // The plane across the curve, half way between the two points, fixes the place along it.
  double along[3];
  // Parallel normals give no direction for the curve, so the caller's is used, or else one at
  // right angles to both the normal and the gap.
  if (vecCrossUnit(N1, N2, along)) {
    if (dir)
      vecScale(dir, 1, along);
    else
      vecCross(N1, gap, along);
    // Without a given direction this happens when the gap itself runs along the normal.
    if (vecUnit(along)) return ERR_SINGULAR;
  }
  double middle[3], planeUV[2];
  vecLinCom(0.5, P1, 0.5, P2, middle);
  if (refineCrossing({s1, s2}, middle, along, {refined1, refined2})) {
    write();
    return ERR_SUCCESS;
  }
  // The general solver gets the plane as a third surface and starts from the same guess, which
  // refineCrossing left unchanged.
  Plane const plane(along, middle);
  if (plane.projectPntToSurf(middle, planeUV)) return ERR_FAILURE;
  if (intersectThreeSurfsLoc(s1, s2, &plane, refined1, refined2, planeUV)) return ERR_FAILURE;
  write();
  return ERR_SUCCESS;
}

// Changes both pairs or neither; a failed refinement is passed over without notice to the caller.
void refineSurfIntUVPair(Surface const* s1, Surface const* s2, UV& uv1, UV& uv2) {
  double P1[3], P2[3];
  s1->evaluate(uv1, P1);
  s2->evaluate(uv2, P2);
  if (vecDistSqr(P1, P2) < DOUBLE_EPS * DOUBLE_EPS) return;
  UV refined1, refined2;
  if (refineSurfIntPoint(s1, s2, uv1, uv2, refined1, refined2)) return;
  uv1 = refined1;
  uv2 = refined2;
}

namespace {

// Where the curve merely touches the surface, the crossing equations say little: the point of tangential approach counts
// when the gap there is within the vertex tolerance. Else a crossing found before stands: it is a shallow one.
Err refineTangentContact(Surface const* surface, GCurve const* curve, bool alreadySolved, double* uv, double* t,
                         XYZ* pnt) {
  // If a crossing was found before, failing to find a contact is no error, and the earlier
  // parameters stand.
  Err const unsolved = alreadySolved ? ERR_SUCCESS : ERR_FAILURE;
  Err err = ERR_SUCCESS;
  // The constructor reports through err, which has to be checked before solving.
  TangentSurfCurveOrEdgeIntSolver solver(surface, curve, &err);
  Arr<double> x(3);
  x[0] = *t;
  x[1] = uv[0];
  x[2] = uv[1];
  if (err || solver.solve(x, &x)) return unsolved;
  double C[3], S[3];
  curve->evaluate(false, x[0], C);
  surface->evaluate(&x[1], S);
  if (vecDist(C, S) > TessEpsCntrl().getVertexEps()) return unsolved;
  *t = x[0];
  uv[0] = x[1];
  uv[1] = x[2];
  if (pnt) *pnt = XYZ(C);
  return ERR_SUCCESS;
}

}

Err refineSurfCurveIntersection(Surface const* surface, GCurve const* curve, double* uv, double* t, XYZ* pnt) {
  if (!surface || !curve || !uv || !t)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input to refineSurfCurveIntersection.");
  double C[3], D[3], S[3], D1[2][3];
  curve->evaluate(false, *t, C, D);
  surface->evaluate(uv, S, D1);
  if (vecDist(S, C) < DOUBLE_EPS) {
    if (pnt) *pnt = XYZ(C);
    return ERR_SUCCESS;
  }

  SurfCurveIntSolver solver(surface, curve);
  double const lengths[3] = {getLengthOr1(D), getLengthOr1(D1[0]), getLengthOr1(D1[1])};
  // The second scaling is tried only after the first has failed, and the tangential solver only
  // after both. Failed attempts leave uv and t alone, so all three start from the original guess.
  if (solver.solveFrom(lengths, uv, t) && solver.solveFrom({1, 1, 1}, uv, t))
    return refineTangentContact(surface, curve, false, uv, t, pnt);

  double N[3];
  // Point and tangent still belong to the starting place and must be taken again at the solution.
  curve->evaluate(false, *t, C, D);
  surface->evaluate(uv, nullptr, nullptr, nullptr, N);
  if (pnt) *pnt = XYZ(C);
  // A curve at nearly a right angle to the normal runs along the surface. At 89.95 degrees the
  // contact solver is tried as well, while at 89.5 the crossing is kept.
  if (std::abs(vecAngle(N, D) - HALF_PI) >= TENTH_DEGREE) return ERR_SUCCESS;
  return refineTangentContact(surface, curve, true, uv, t, pnt);
}

// At a singular point, such as a pole, different parameters can give one place, so comparing uv
// wouldn't do. Both must be singular, and their points in space are then compared. The surface
// must not be null.
bool sameSingularPoint(Surface const* surface, double const* uv1, double const* uv2, double tol) {
  if (!surface->isSingularPoint(uv1) || !surface->isSingularPoint(uv2)) return false;
  double P1[3], P2[3];
  surface->evaluate(uv1, P1);
  surface->evaluate(uv2, P2);
  return vecDistSqr(P1, P2) <= tol * tol;
}
