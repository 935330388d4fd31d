/*
 * Approximates the mitre of two arbitrary path curves by a Hermite spline whose parameter is the
 * signed distance from both. For each distance the spline asks for, a Newton search finds where
 * the two offset curves cross, and the crossing and its derivative go back to the fit. The solver
 * remembers the present distance and whether an offset ever became singular, while the helper
 * collects how far along each curve the searches went. Both therefore serve one pair of curves and
 * one approximation.
 */
#include "solids/sweeps/GetMiterCurveGeneric.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/solvers/NewtonSolver.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"
#include "solids/sweeps/ValidateMiterCurve.h"
#include "topology/DebugDraw.h"

static char const A_SOURCE[] = "CreateSweptSolid";

namespace {

constexpr bool DRAW_MITER_CURVES = false;  // for debugging

// A point of a path curve, moved sideways in the path's plane.
struct OffsetPnt {
  XYZ pnt;
  XYZ normal;  // to the side where offsets are positive
  XYZ deriv;   // of pnt by the curve's parameter
};

// Finds where the offsets of both path curves by one signed distance meet. The variables are the parameters on the curves.
class MiterCurveApproximatorSolver : public NewtonSolver {
 public:
  // The normal of the path's plane is a unit vector.
  MiterCurveApproximatorSolver(GCurve const& c1, GCurve const& c2, double const* normal)
      : NewtonSolver(2, 2, 10, 2), m_curves{&c1, &c2}, m_normal(normal), m_u(getOrientedOrthoVecFrom(normal)) {
    // In this basis a gap in the plane has two coordinates, which gives two equations for the two
    // curve parameters.
    vecCross(m_normal, m_u, m_v);
  }

  // Must be called before each search, as eval reads the distance from here.
  void setParam(double offset) { m_offset = offset; }

  // An offset has passed a curve's centre of curvature at some time, be it on the way to a solution.
  bool isSingular() const { return m_isSingular; }

  Err eval(Arr<double> const& vars, Arr<double>* values, Matrix* jacobian, double* scale) override;

  // At a solution for the present offset, by which the derivative is.
  Err computeMiterCrvPntAndDeriv(Arr<double> const& params, double* pnt, double* deriv);

 private:
  Err computeOffsetPntsAndDerivs(Arr<double> const& params, OffsetPnt (&offsets)[2]);
  UV toPlane(XYZ const& v) const { return UV(vecDot(v, m_u), vecDot(v, m_v)); }

  GCurve const* m_curves[2];
  XYZ m_normal, m_u, m_v;
  double m_offset = 0;
  // Once set it stays set for the life of the solver.
  bool m_isSingular = false;
};

Err MiterCurveApproximatorSolver::computeOffsetPntsAndDerivs(Arr<double> const& params, OffsetPnt (&offsets)[2]) {
  // The small excess over 1 lets rounding pass when an offset just reaches the centre of
  // curvature.
  constexpr double MAX_SHARE_OF_RADIUS = 1.000000001;
  double shares[2];
  for (int i = 0; i < 2; ++i) {
    XYZ pnt, D1, D2;
    m_curves[i]->evaluate(/*normalized=*/false, params[i], pnt, D1, D2);
    // The left side of the curve, seen with the normal pointing at the viewer, is positive.
    vecCross(m_normal, D1, offsets[i].normal);
    double const speed = D1.length();
    if (offsets[i].normal.unit() || speed <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Singular curve for miter.");
    // Distance times signed curvature. On a counter-clockwise circle of radius 4, an offset of 2
    // gives 0.5: the offset point runs on radius 2, half as fast, which is the factor 1 - share
    // below. At 4 it stands still in the centre, and beyond that it runs backwards.
    shares[i] = m_offset * vecVolume(D1, D2, m_normal) / (speed * speed * speed);
    offsets[i].pnt = pnt + m_offset * offsets[i].normal;
    offsets[i].deriv = (1 - shares[i]) * D1;
  }
  // An offset away from the centre has a negative share and can't trip this. The call still
  // succeeds, so the search goes on and evaluateFcn asks for the flag afterwards.
  if (std::max(shares[0], shares[1]) > MAX_SHARE_OF_RADIUS) m_isSingular = true;
  return ERR_SUCCESS;
}

Err MiterCurveApproximatorSolver::eval(Arr<double> const& vars, Arr<double>* values, Matrix* jacobian, double* scale) {
  OffsetPnt offsets[2];
  if (computeOffsetPntsAndDerivs(vars, offsets)) return ERR_FAILURE;
  UV const gap = toPlane(offsets[0].pnt - offsets[1].pnt);
  // The derivatives of the gap by each parameter. The second point is subtracted in the gap, hence
  // the minus.
  UV const columns[2] = {toPlane(offsets[0].deriv), toPlane(-offsets[1].deriv)};
  for (int row = 0; row < 2; ++row) {
    // The solver may ask for the values, the Jacobian or the scale separately; null ones are
    // skipped.
    if (values) (*values)[row] = gap[row];
    for (int col = 0; jacobian && col < 2; ++col) (*jacobian)[row][col] = columns[col][row];
  }
  if (scale) *scale = maxScaledCoordinateOfVectors(offsets[0].pnt, offsets[1].pnt);
  return ERR_SUCCESS;
}

Err MiterCurveApproximatorSolver::computeMiterCrvPntAndDeriv(Arr<double> const& params, double* pnt, double* deriv) {
  OffsetPnt offsets[2];
  if (computeOffsetPntsAndDerivs(params, offsets)) return ERR_FAILURE;
  if (pnt) {
    vecAdd(offsets[0].pnt, vecGetZero(), pnt);
    // Compared in space, not in the plane: a gap along the normal is invisible to the two
    // equations, so curves that aren't coplanar are caught only here.
    if (!vecIsNull(offsets[0].pnt - offsets[1].pnt))
      return A_FAIL(ERR_FAILURE, 5, "Inconsistent points in MiterCurveApproximatorSolver::computeMiterCrvPntAndDeriv.");
    bool valid = true;
    if (VALIDATE_MITER_CURVES && validateMiterPoint(m_curves[0], m_curves[1], offsets[1].pnt, &valid))
      A_WARN(5, "validateMiterPoint failed in computeMiterCrvPntAndDeriv.");
    if (!valid) A_WARN(5, "Inaccurate miter point found while constructing miter curve.");
  }
  if (!deriv) return ERR_SUCCESS;

  // The gap between the offsets stays closed while the distance grows.
  UV const a = toPlane(offsets[0].deriv), b = toPlane(-offsets[1].deriv);
  UV const gapGrowth = toPlane(offsets[0].normal - offsets[1].normal);
  double const det = a.u * b.v - a.v * b.u;
  // The determinant vanishes where the offset curves run parallel or one stands still; then no
  // unique speeds exist. NaN is refused too.
  if (!(std::abs(det) > DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 5, "Singular point on miter curve.");
  double const speeds[2] = {-(gapGrowth.u * b.v - gapGrowth.v * b.u) / det,
                            -(a.u * gapGrowth.v - a.v * gapGrowth.u) / det};
  XYZ const derivs[2] = {speeds[0] * offsets[0].deriv + offsets[0].normal,
                         speeds[1] * offsets[1].deriv + offsets[1].normal};
  vecAdd(derivs[0], vecGetZero(), deriv);
  // Each curve yields the derivative on its own, so a difference shows that the parameters aren't
  // a true solution.
  return vecIsNull(derivs[0] - derivs[1])
             ? ERR_SUCCESS
             : A_FAIL(ERR_FAILURE, 5,
                      "Inconsistent derivatives in MiterCurveApproximatorSolver::computeMiterCrvPntAndDeriv.");
}

// The mitre curve by the signed distance of its points from both path curves.
class MiterCurveApproximatorHelper : public SplineApproximatorHelper {
 public:
  MiterCurveApproximatorHelper(GCurve const& c1, GCurve const& c2, double posDist, double negDist, double const* normal)
      : m_solver(c1, c2, normal), m_reaches{c1.getEndParam(1), c2.getEndParam(0)} {
    // Copied before any search widens the reaches, so the starting point stays at the joint.
    for (double const reach : m_reaches) m_joint.append(reach);
    // The range of distances for the fit, in ascending order: posDist 2 and negDist 3 give -3 to
    // 2, with the joint at 0 in between.
    m_InitParamSet.append(-negDist);
    m_InitParamSet.append(posDist);
  }

  Err evaluateFcn(double dist, double* pnt, double* deriv) override;

  // The greatest parameter that was needed on the first curve and the smallest one on the second.
  double getReach(int curve) const { return m_reaches[curve]; }

 private:
  MiterCurveApproximatorSolver m_solver;
  Arr<double> m_joint;  // both curves' parameters there, where each search starts
  Arr<double> m_params;
  double m_reaches[2];
};

Err MiterCurveApproximatorHelper::evaluateFcn(double dist, double* pnt, double* deriv) {
  m_solver.setParam(dist);
  // Each search starts at the joint, not at the previous solution, so a result doesn't depend on
  // the order in which the fit asks for distances.
  Err const err = m_solver.solve(m_joint, &m_params);
  // Tested before err, because a search that passed a centre of curvature must be reported as
  // singular whether it converged or not.
  if (m_solver.isSingular()) return ERR_SINGULAR;
  if (err) return A_FAIL(ERR_FAILURE, 5, "MiterCurveApproximatorHelper::evaluateFcn solver failed.");
  // On the outer side of a corner the offsets meet beyond the ends of the curves. For the two
  // lines above, distance -2 needs the first one 2 past its end and the second 2 before its start.
  // The reaches only ever widen.
  m_reaches[0] = std::max(m_reaches[0], m_params[0]);
  m_reaches[1] = std::min(m_reaches[1], m_params[1]);
  if (pnt && m_solver.computeMiterCrvPntAndDeriv(m_params, pnt, nullptr))
    return A_FAIL(ERR_FAILURE, 5, "MiterCurveApproximatorHelper::evaluateFcn cannot compute point.");
  if (deriv && m_solver.computeMiterCrvPntAndDeriv(m_params, nullptr, deriv))
    return A_FAIL(ERR_FAILURE, 5, "MiterCurveApproximatorHelper::evaluateFcn cannot compute derivative.");
  return ERR_SUCCESS;
}

void reportInvalidMiter(GCurve const& c1, GCurve const& c2, GCurve const& miterCurve) {
  bool valid = true;
  // Only warns; the curve is returned all the same.
  if (validateMiterCurve(&c1, &c2, &miterCurve, &valid)) A_WARN(8, "Debug function validateMiterCurve failed.");
  if (!valid) A_WARN(8, "Invalid miter curve.");
}

}

Err getMiterCurveGeneric(GCurve const* pPrevPath, GCurve const* pPath, double radius1, double radius2,
                         double const* normVec, TessEpsCntrl const* /*pTol*/, Owner<GCurve>* pMiterCurve,
                         double* pMiterParam, double* pPrevPathParam, double* pPathParam) {
  // Cleared even when the input is then refused, so a caller that falls back to a line must set
  // its path parameters again.
  for (double* const param : {pMiterParam, pPrevPathParam, pPathParam})
    if (param) *param = 0;
  if (pMiterCurve) pMiterCurve->reset();
  if (!pPrevPath || !pPath || !pPrevPath->isBound() || !pPath->isBound() || !XYZ(normVec).isUnit() || !pMiterCurve)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getMiterCurveGeneric.");

  MiterCurveApproximatorHelper helper(*pPrevPath, *pPath, radius1, radius2, normVec);
  Owner<GHermiteSpline> spline(new GHermiteSpline(-1));
  if (Err const err = spline->approximateFcn(helper)) {
    // Passed on unchanged, so that the caller can tell a fold from a fit that merely failed.
    if (err == ERR_SINGULAR) return err;
    return A_FAIL(ERR_FAILURE, 5, "Cannot approximate miter curve by a Hermite spline.");
  }
  XYZ joint;
  double miterParam = 0;
  pPath->getEnd(0, joint);
  // The joint's parameter is read off the finished spline. It waits in a local variable, so a
  // failure leaves the outputs at 0 and the curve empty.
  if (spline->projectPoint(joint, nullptr, &miterParam))
    return A_FAIL(ERR_FAILURE, 5, "Cannot determine base point parameter for miter curve.");
  if (DRAW_MITER_CURVES) {
    dbgDrawCurve(spline.get());
    dbgDrawPoint(joint);
  }
  if (VALIDATE_MITER_CURVES) reportInvalidMiter(*pPrevPath, *pPath, *spline);

  if (pMiterParam) *pMiterParam = miterParam;
  if (pPrevPathParam) *pPrevPathParam = helper.getReach(0);
  if (pPathParam) *pPathParam = helper.getReach(1);
  *pMiterCurve = std::move(spline);
  return ERR_SUCCESS;
}
