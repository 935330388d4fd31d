/*
 * Finds by Newton steps the two raw parameters at which two curves cross or face each other in
 * parallel. Each search chooses its pair of equations and then goes through the same run, in which
 * the base solver calls back into eval. The places that eval computes stay in the object, and the
 * equation writers read them from there. The contact passed in is the start and, on success, also
 * the result.
 */
#include "curves/crossings/CurveContactSolver.h"

#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"

CurvePlace::CurvePlace(GCurve const& curve, double param) {
  XYZ D1, D2;
  curve.evaluate(false, param, pnt, D1, D2);
  (void)GCurve::curvature(D1, D2, nullptr, nullptr, curvature);
  speed = D1.length();
  tangent = D1 * (1 / speed);
}

CurveContactSolver::CurveContactSolver(GCurve const& curve1, GCurve const& curve2)
    : NewtonSolver(2, 2, 10, 2), m_curves{&curve1, &curve2} {}

Err CurveContactSolver::findCrossing(CurveContact* contact) {
  m_seeksTangency = false;
  return run(contact);
}

Err CurveContactSolver::findTangency(CurveContact* contact) {
  m_seeksTangency = true;
  CurvePlace const first(*m_curves[0], contact->params[0]), second(*m_curves[1], contact->params[1]);
  // The normal is settled once, at the start, and stays fixed during the solution, so that the
  // angle equation keeps its sense from step to step.
  if (vecCrossUnit(first.tangent, second.tangent, m_normal)) {
    // Parallel already: the curves part in the plane of their bends.
    XYZ const bend = second.curvature - first.curvature;
    // If the bends are equal too, no plane is left in which an angle could be measured.
    if (vecCrossUnit(bend, first.tangent, m_normal)) return ERR_SINGULAR;
  }
  return run(contact);
}

Err CurveContactSolver::run(CurveContact* contact) {
  m_params.resize(2);
  std::copy_n(contact->params, 2, m_params.begin());
  if (Err const err = solve(m_params, &m_params)) return err;
  std::copy_n(m_params.begin(), 2, contact->params);
  return ERR_SUCCESS;
}

Err CurveContactSolver::eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) {
  // A call for the Jacobian alone works with the places left by an earlier call, which must have
  // been for the same x.
  if (values || scale)
    for (int side = 0; side < 2; ++side) {
      m_places[side] = CurvePlace(*m_curves[side], x[side]);
      // Negated so that a speed that is not a number fails as well.
      if (!(m_places[side].speed > DOUBLE_EPS)) return ERR_SINGULAR;
    }
  if (scale) *scale = maxScaledCoordinateOfVectors(m_places[0].pnt, m_places[1].pnt);
  return m_seeksTangency ? writeTangencyEquations(values, jacobian) : writeCrossingEquations(values, jacobian);
}

// No distance along the first tangent, nor across it in the plane of both.
Err CurveContactSolver::writeCrossingEquations(Arr<double>* values, Matrix* jacobian) const {
  CurvePlace const &first = m_places[0], &second = m_places[1];
  double const cosine = vecDot(first.tangent, second.tangent);
  XYZ across = second.tangent - first.tangent * cosine;
  double const sine = across.length();
  if (across.unit()) return ERR_SINGULAR;
  if (values) {
    XYZ const between = first.pnt - second.pnt;
    (*values)[0] = vecDot(between, first.tangent);
    (*values)[1] = vecDot(between, across);
  }
  // Entry [1][0] is not written, since a step along the first tangent changes nothing across it.
  // With unit speeds and 60 degrees between the tangents the other entries are 1, -0.5 and about
  // -0.87.
  if (jacobian) {
    (*jacobian)[0][0] = first.speed;
    (*jacobian)[0][1] = -second.speed * cosine;
    (*jacobian)[1][1] = -second.speed * sine;
  }
  return ERR_SUCCESS;
}

// No distance along the first tangent, and no angle between the tangents.
Err CurveContactSolver::writeTangencyEquations(Arr<double>* values, Matrix* jacobian) const {
  CurvePlace const &first = m_places[0], &second = m_places[1];
  XYZ const between = first.pnt - second.pnt;
  if (values) {
    (*values)[0] = vecDot(between, first.tangent);
    (*values)[1] = vecVolume(first.tangent, second.tangent, m_normal);
  }
  // A unit tangent turns by speed times curvature per unit of parameter, hence the curvature
  // terms.
  if (jacobian) {
    (*jacobian)[0][0] = first.speed * (1 + vecDot(between, first.curvature));
    (*jacobian)[0][1] = -second.speed * vecDot(first.tangent, second.tangent);
    (*jacobian)[1][0] = first.speed * vecVolume(first.curvature, second.tangent, m_normal);
    (*jacobian)[1][1] = second.speed * vecVolume(first.tangent, second.curvature, m_normal);
  }
  return ERR_SUCCESS;
}
