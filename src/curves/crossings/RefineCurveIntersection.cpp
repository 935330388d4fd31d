#include "curves/crossings/RefineCurveIntersection.h"

#include <algorithm>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSpans.h"
#include "pictor/curves/CurveFunctions.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

// A pass solves either for projected points that coincide or, where the curves touch and that has no single answer, for
// tangents that are parallel.
class CurveIntSolver : public NewtonSolver {
 public:
  CurveIntSolver(GCurve const* curve1, GCurve const* curve2, TessEpsCntrl const* tol, double const* projDir);

  Err refineIntersection(double* t1, double* t2, double* point, double* dist);

 private:
  Err eval(Arr<double> const& vars, Arr<double>* values, Matrix* jacobian, double* scale) override;
  void evalPointEquations(Arr<double> const& vars, Arr<double>* values, Matrix* jacobian, double* scale);
  void evalTangencyEquations(Arr<double> const& vars, Arr<double>* values, Matrix* jacobian);

  void setProjectionPlane(XYZ const& normal);
  Err selectProjectionPlane(double t1, double t2, bool tangentKnown, double const (*tangents)[3]);

  bool solvePass(bool tangentMode, double* t1, double* t2);
  bool settleSlowly(double* t1, double* t2);
  double getDist(double t1, double t2, double* point = nullptr) const;
  double getVertexEps() const;

  bool m_tangentMode = false;
  GCurve const *m_curve1, *m_curve2;
  XYZ m_xVec, m_yVec, m_normal;       // of the plane onto which the curves are projected
  bool m_hasProjectionPlane = false;  // for all passes
  bool m_constructedOK = false;
  TessEpsCntrl const* m_tol;
  XYZ m_pnt1, m_pnt2, m_deriv1, m_deriv2, m_secondDeriv1, m_secondDeriv2;  // at the latest place
  Arr<double> m_vars;
};

CurveIntSolver::CurveIntSolver(GCurve const* curve1, GCurve const* curve2, TessEpsCntrl const* tol,
                               double const* projDir)
    : NewtonSolver(2, 2, 10, 2), m_curve1(curve1), m_curve2(curve2), m_tol(tol), m_vars(2) {
  if (projDir && !almostEqual(vecLength(projDir), 1.0)) {
    A_WARN(5, "Invalid input for CurveIntSolver constructor.");
    return;
  }
  if (projDir) {
    m_hasProjectionPlane = true;
    setProjectionPlane(projDir);
  } else {
    bool coplanar = false, collinear = false;
    Plane plane;
    m_hasProjectionPlane = !curvesAreCoplanar(curve1, curve2, &coplanar, &collinear, &plane) && coplanar && !collinear;
    if (m_hasProjectionPlane) setProjectionPlane(plane.getNorm());
  }
  m_constructedOK = true;
}

void CurveIntSolver::setProjectionPlane(XYZ const& normal) {
  m_normal = normal;
  m_xVec = getOrientedOrthoVecFrom(normal);
  vecCross(m_normal, m_xVec, m_yVec);
}

Err CurveIntSolver::eval(Arr<double> const& vars, Arr<double>* values, Matrix* jacobian, double* scale) {
  if (m_tangentMode)
    evalTangencyEquations(vars, values, jacobian);
  else
    evalPointEquations(vars, values, jacobian, scale);
  return ERR_SUCCESS;
}

void CurveIntSolver::evalPointEquations(Arr<double> const& vars, Arr<double>* values, Matrix* jacobian, double* scale) {
  if (values || scale) {
    m_curve1->evaluate(false, vars[0], m_pnt1, m_deriv1);
    m_curve2->evaluate(false, vars[1], m_pnt2, m_deriv2);
    double const xs[2] = {vecDot(m_pnt1, m_xVec), vecDot(m_pnt2, m_xVec)};
    double const ys[2] = {vecDot(m_pnt1, m_yVec), vecDot(m_pnt2, m_yVec)};
    if (values) {
      (*values)[0] = xs[1] - xs[0];
      (*values)[1] = ys[1] - ys[0];
    }
    if (scale) *scale = maxScaledCoordinateOfVectors(xs, ys, 2);
  }
  if (jacobian) {
    (*jacobian)[0][0] = -vecDot(m_deriv1, m_xVec);
    (*jacobian)[0][1] = vecDot(m_deriv2, m_xVec);
    (*jacobian)[1][0] = -vecDot(m_deriv1, m_yVec);
    (*jacobian)[1][1] = vecDot(m_deriv2, m_yVec);
  }
}

void CurveIntSolver::evalTangencyEquations(Arr<double> const& vars, Arr<double>* values, Matrix* jacobian) {
  if (values) {
    m_curve1->evaluate(false, vars[0], m_pnt1, m_deriv1, m_secondDeriv1);
    m_curve2->evaluate(false, vars[1], m_pnt2, m_deriv2, m_secondDeriv2);
    (*values)[0] = vecDot(m_pnt1 - m_pnt2, m_deriv1);
    (*values)[1] = vecVolume(m_deriv1, m_deriv2, m_normal);
  }
  if (jacobian) {
    (*jacobian)[0][0] = vecDot(m_deriv1, m_deriv1) + vecDot(m_pnt1 - m_pnt2, m_secondDeriv1);
    (*jacobian)[0][1] = -vecDot(m_deriv1, m_deriv2);
    (*jacobian)[1][0] = vecVolume(m_secondDeriv1, m_deriv2, m_normal);
    (*jacobian)[1][1] = vecVolume(m_deriv1, m_secondDeriv2, m_normal);
  }
}

Err CurveIntSolver::selectProjectionPlane(double t1, double t2, bool tangentKnown, double const (*tangents)[3]) {
  double found[2][3];
  bool const areTangent = tangentKnown || curvesAreTangentAt(*m_curve1, *m_curve2, t1, t2, found);
  if (!tangentKnown) tangents = found;
  XYZ normal;
  if (areTangent) {
    // They part in the plane of their bends.
    XYZ bend1, bend2;
    (void)m_curve1->curvature(false, t1, nullptr, nullptr, bend1);
    (void)m_curve2->curvature(false, t2, nullptr, nullptr, bend2);
    if (vecDist(bend1, bend2) <= DOUBLE_EPS)
      return A_FAIL(ERR_SINGULAR, 5, "Curvatures nearly identical! No projection plane can be selected!");
    vecCross(bend2 - bend1, tangents[0], normal);
  } else {
    vecCross(tangents[0], tangents[1], normal);
  }
  if (normal.unit()) return A_FAIL(ERR_FAILURE, 5, "Normal of the projection plane is null vector!");
  setProjectionPlane(normal);
  return ERR_SUCCESS;
}

Err CurveIntSolver::refineIntersection(double* t1, double* t2, double* point, double* dist) {
  if (!m_constructedOK) return A_FAIL(ERR_FAILURE, 5, "CurveIntSolver was not constructed properly!");

  if (!m_hasProjectionPlane && selectProjectionPlane(*t1, *t2, /*tangentKnown=*/false, nullptr)) return ERR_FAILURE;
  double tangents[2][3];
  bool const hasCrossing = solvePass(/*tangentMode=*/false, t1, t2);
  bool const areTangent = hasCrossing && curvesAreTangentAt(*m_curve1, *m_curve2, *t1, *t2, tangents);
  if (!hasCrossing || areTangent) {
    // Two crossings at a small angle have the place where the curves touch, or only come near each other, between them.
    double touching[2] = {*t1, *t2};
    bool const hasPlane = m_hasProjectionPlane || !selectProjectionPlane(*t1, *t2, areTangent, tangents);
    bool const touches = hasPlane && solvePass(/*tangentMode=*/true, &touching[0], &touching[1]);
    if (touches && (!hasCrossing || getDist(touching[0], touching[1]) <= getVertexEps())) {
      *t1 = touching[0];
      *t2 = touching[1];
    } else if (!hasCrossing && !settleSlowly(t1, t2)) {
      return A_FAIL(ERR_FAILURE, 5, "CurveIntSolver failed to refine the intersection!");
    }
  }

  double pnt[3];
  double const left = getDist(*t1, *t2, pnt);
  if (!(left <= getVertexEps())) return ERR_FAILURE;
  if (point) std::copy_n(pnt, 3, point);
  if (dist) *dist = left;
  return ERR_SUCCESS;
}

bool CurveIntSolver::solvePass(bool tangentMode, double* t1, double* t2) {
  m_tangentMode = tangentMode;
  m_vars[0] = *t1;
  m_vars[1] = *t2;
  if (solve(m_vars, &m_vars)) return false;
  *t1 = m_vars[0];
  *t2 = m_vars[1];
  return true;
}

// Where curves touch and bend alike, each step only takes away part of what is left.
bool CurveIntSolver::settleSlowly(double* t1, double* t2) {
  constexpr int ENOUGH_STEPS = 60;
  int const usual = getMaxNumIts();
  setMaxNumIts(ENOUGH_STEPS);
  bool const settled = solvePass(/*tangentMode=*/false, t1, t2);
  setMaxNumIts(usual);
  return settled;
}

double CurveIntSolver::getDist(double t1, double t2, double* point) const {
  double pnts[2][3];
  m_curve1->evaluate(false, t1, pnts[0]);
  m_curve2->evaluate(false, t2, pnts[1]);
  if (point) std::copy_n(pnts[0], 3, point);
  return vecDist(pnts[0], pnts[1]);
}

double CurveIntSolver::getVertexEps() const {
  if (!m_tol) return TessEpsCntrl().getVertexEps();
  return m_tol->getTripleVertexEps() ? 3 * m_tol->getVertexEps() : m_tol->getVertexEps();
}

}

Err refineProjectedCurveIntersection(GCurve const* curve1, GCurve const* curve2, double const* projDir, double* t1,
                                     double* t2, TessEpsCntrl const* tol, double* point, double* dist) {
  if (!curve1 || !curve2 || !t1 || !t2)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for refineProjectedCurveIntersection.");
  return CurveIntSolver(curve1, curve2, tol, projDir).refineIntersection(t1, t2, point, dist) ? ERR_FAILURE
                                                                                              : ERR_SUCCESS;
}

bool curvesAreTangentAt(GCurve const& curve1, GCurve const& curve2, double t1, double t2, double (*tangents)[3]) {
  constexpr double HALF_TURN_LESS_THAT = 3.139847324337796;
  double found[2][3];
  if (!tangents) tangents = found;
  curve1.evaluate(false, t1, nullptr, nullptr, nullptr, tangents[0]);
  curve2.evaluate(false, t2, nullptr, nullptr, nullptr, tangents[1]);
  double const angle = vecAngle(tangents[0], tangents[1]);
  return angle < TENTH_DEGREE || angle > HALF_TURN_LESS_THAT;
}
