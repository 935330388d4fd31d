/*
 * Sets up two systems of equations for Newton's method, solved where a curve, or the edge between
 * two faces, runs parallel to a surface's tangent plane at the foot of the perpendicular. The gap
 * to the surface is only made normal to it, not zero, so a solution need not be a contact. In
 * both, eval stores points and derivatives in members when values are asked for, and builds the
 * Jacobian from those members. A Jacobian must therefore be asked for together with the values, or
 * after them at the same x.
 */
#include "intersection/surfaceCurve/TangentContactSolvers.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/brep/GFace.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "IntersectionUtils";

TangentSurfCurveOrEdgeIntSolver::TangentSurfCurveOrEdgeIntSolver(Surface const* surface, GEdge const* edge,
                                                                 GCurve const* curve, Err* err)
    : NewtonSolver(3, 3, 10, 2), m_surface(surface), m_curve(curve), m_edge(edge) {
  initialize(surface && edge, err);
}

TangentSurfCurveOrEdgeIntSolver::TangentSurfCurveOrEdgeIntSolver(Surface const* surface, GCurve const* curve, Err* err)
    : NewtonSolver(3, 3, 10, 2), m_surface(surface), m_curve(curve), m_edge(nullptr) {
  initialize(surface && curve, err);
}

void TangentSurfCurveOrEdgeIntSolver::initialize(bool complete, Err* err) {
  // A constructor cannot return an error, so this flag makes eval refuse to run.
  m_initialized = complete;
  if (!complete) A_WARN(5, "Invalid input for TangentSurfCurveOrEdgeIntSolver constructor.");
  if (err) *err = complete ? ERR_SUCCESS : ERR_BAD_ARGUMENTS;
}

Err TangentSurfCurveOrEdgeIntSolver::eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) {
  if (!m_initialized) return A_FAIL(ERR_FAILURE, 5, "TangentSurfCurveOrEdgeIntSolver was not constructed propoerly.");
  if ((values || scale) && evaluateAt(x)) return ERR_FAILURE;
  if (values) {
    (*values)[0] = vecDot(m_curveD1, m_normal);
    (*values)[1] = vecDot(m_D1[0], m_gap);
    (*values)[2] = vecDot(m_D1[1], m_gap);
  }
  if (scale) *scale = getScale();
  if (!jacobian) return ERR_SUCCESS;

  (*jacobian)[0][0] = vecDot(m_curveD2, m_normal);
  // Row 0 applies the product rule to the surface normal; the minus comes from swapping the
  // factors of a cross product. In the other rows a surface parameter changes both the derivative
  // and the gap, hence two terms.
  for (int i = 0; i < 2; ++i) {
    (*jacobian)[0][i + 1] = vecVolume(m_D2[0][i], m_D1[1], m_curveD1) - vecVolume(m_D2[1][i], m_D1[0], m_curveD1);
    (*jacobian)[i + 1][0] = vecDot(m_D1[i], m_curveD1);
    for (int j = 0; j < 2; ++j) (*jacobian)[i + 1][j + 1] = vecDot(m_D2[i][j], m_gap) - vecDot(m_D1[i], m_D1[j]);
  }
  return ERR_SUCCESS;
}

Err TangentSurfCurveOrEdgeIntSolver::evaluateAt(Arr<double> const& x) {
  // With an edge, x[0] is a normalized parameter of the curve, without one a raw parameter. A
  // curve given along with the edge takes precedence.
  if (m_curve)
    m_curve->evaluate(m_edge != nullptr, x[0], m_curvePnt, m_curveD1, m_curveD2);
  else if (m_edge->evalxyz(x[0], m_curvePnt, m_curveD1, m_curveD2))
    return ERR_FAILURE;
  m_surface->evaluate(&x[1], m_surfPnt, m_D1, m_D2);
  vecSub(m_curvePnt, m_surfPnt, m_gap);
  vecCross(m_D1[0], m_D1[1], m_normal);
  return ERR_SUCCESS;
}

// The size of what the equations subtract: coordinates times derivatives, and the terms of the triple product.
double TangentSurfCurveOrEdgeIntSolver::getScale() const {
  double scale = std::max(maxScaledCoordinateOfVectors(m_curvePnt, m_surfPnt, 3, m_D1[0]),
                          maxScaledCoordinateOfVectors(m_curvePnt, m_surfPnt, 3, m_D1[1]));
  // 3 - i - j is the remaining index, 1 for i = 0 and j = 2, so the loops pass over the six
  // products of the determinant.
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j)
      if (i != j) scale = std::max(scale, std::abs(m_curveD1[i] * m_D1[0][j] * m_D1[1][3 - i - j]));
  return scale;
}

TwoSidedEdgeSurfTangentIntEdgePntSolver::TwoSidedEdgeSurfTangentIntEdgePntSolver(GEdge const* edge,
                                                                                 Surface const* surface, Err* err)
    : NewtonSolver(6, 6, 10, 2) {
  // Stands until all the checks have passed.
  if (err) *err = ERR_BAD_ARGUMENTS;
  if (!edge || !surface || !edge->m_face[0] || !edge->m_face[1]) {
    A_WARN(5, "Invalid input: the edge is not two-sided.");
    return;
  }
  m_surfaces[0] = surface;
  // The faces follow the third surface, which has index 0. m_points and the pairs in x keep that
  // order, so x[2] and x[3] belong to face 0.
  for (int side = 0; side < 2; ++side) m_surfaces[side + 1] = edge->m_face[side]->getSurface();
  if (!m_surfaces[1] || !m_surfaces[2]) {
    A_WARN(5, "Null edge surface.");
    return;
  }
  m_initialized = true;
  if (err) *err = ERR_SUCCESS;
}

void TwoSidedEdgeSurfTangentIntEdgePntSolver::SurfacePoint::evaluate(Surface const& surface, double const* uv) {
  surface.evaluate(uv, pnt, D1, D2);
  vecCross(D1[0], D1[1], normal);
}

void TwoSidedEdgeSurfTangentIntEdgePntSolver::SurfacePoint::getNormalDeriv(int param, double* out) const {
  double other[3];
  vecCross(D2[0][param], D1[1], out);
  vecCross(D1[0], D2[1][param], other);
  vecAdd(out, other, out);
}

Err TwoSidedEdgeSurfTangentIntEdgePntSolver::eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian,
                                                  double*) {
  if (!m_initialized)
    return A_FAIL(ERR_FAILURE, 5, "TwoSidedEdgeSurfTangentIntEdgePntSolver was not propoerly constructed.");
  SurfacePoint const &third = m_points[0], &face0 = m_points[1], &face1 = m_points[2];
  if (values) {
    for (int i = 0; i < 3; ++i) m_points[i].evaluate(*m_surfaces[i], &x[2 * i]);
    vecSub(face0.pnt, third.pnt, m_gap);
    // Fills values 0 to 2, which vanish where the two faces meet. Value 3 vanishes where the third
    // normal is perpendicular to the cross product of the face normals, the direction of the edge.
    vecSub(face0.pnt, face1.pnt, values->data());
    (*values)[3] = vecVolume(face0.normal, face1.normal, third.normal);
    (*values)[4] = vecDot(third.D1[0], m_gap);
    (*values)[5] = vecDot(third.D1[1], m_gap);
  }
  if (!jacobian) return ERR_SUCCESS;

  Matrix& J = *jacobian;
  // Entries whose derivative is zero are not written, such as rows 0 to 2 in columns 0 and 1, so
  // the matrix has to come in zeroed.
  for (int param = 0; param < 2; ++param) {
    for (int i = 0; i < 3; ++i) {
      J[i][2 + param] = face0.D1[param][i];
      J[i][4 + param] = -face1.D1[param][i];
    }
    double deriv[3];
    third.getNormalDeriv(param, deriv);
    // The triple product is linear in each normal, so each derivative takes the place of one of
    // them.
    J[3][param] = vecVolume(face0.normal, face1.normal, deriv);
    face0.getNormalDeriv(param, deriv);
    J[3][2 + param] = vecVolume(deriv, face1.normal, third.normal);
    face1.getNormalDeriv(param, deriv);
    J[3][4 + param] = vecVolume(face0.normal, deriv, third.normal);
    // Face 1 does not enter the gap and so has no entry in these rows.
    for (int row = 0; row < 2; ++row) {
      J[4 + row][param] = vecDot(third.D2[row][param], m_gap) - vecDot(third.D1[row], third.D1[param]);
      J[4 + row][2 + param] = vecDot(third.D1[row], face0.D1[param]);
    }
  }
  return ERR_SUCCESS;
}
