/*
 * Gives a Newton solver the gap between a point of an edge and a point of a surface, with the
 * derivatives of that gap by the three unknowns. Both eval methods keep the tangent and the
 * surface derivatives in members. A call for the Jacobian alone reuses them, so values or scale
 * must have been asked for at the same x before it.
 */
#include "intersection/edgeCrossings/EdgeSurfaceIntSolvers.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtilsInternal";

namespace {

// The columns are the derivatives of edge point minus surface point by x[0], u and v, hence the
// minus signs.
void setJacobian(XYZ const& tangent, double const (*D1)[3], Matrix* jacobian) {
  for (int i = 0; i < 3; ++i) {
    (*jacobian)[i][0] = tangent[i];
    (*jacobian)[i][1] = -D1[0][i];
    (*jacobian)[i][2] = -D1[1][i];
  }
}

void setGap(XYZ const& edgePnt, XYZ const& surfPnt, Arr<double>* values, double* scale) {
  if (values) vecSub(edgePnt, surfPnt, values->data());
  if (scale) *scale = NewtonSolver::maxScaledCoordinateOfVectors(edgePnt, surfPnt);
}

}

Err OneSidedEdgeIntSurfSolver::eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) {
  if (values || scale) {
    XYZ edgePnt, surfPnt;
    if (m_curve)
      m_curve->evaluate(true, x[0], edgePnt, m_tangent);
    else if (m_edge->evalxyz(x[0], edgePnt, m_tangent, nullptr))
      return ERR_FAILURE;
    m_surface->evaluate(&x[1], surfPnt, m_D1);
    setGap(edgePnt, surfPnt, values, scale);
  }
  if (jacobian) setJacobian(m_tangent, m_D1, jacobian);
  return ERR_SUCCESS;
}

TangentIsoEdgeIntSurfSolver::TangentIsoEdgeIntSurfSolver(Edge const* edge, Surface const* surface, int side, int isoIdx,
                                                         double isoValue)
    : NewtonSolver(3, 3, 10, 2),
      m_surface(surface),
      m_isoIdx(isoIdx),
      m_isoValue(isoValue),
      m_face(edge->getFace(side)) {}

Err TangentIsoEdgeIntSurfSolver::eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) {
  A_REQUIRE(m_face, ERR_FAILURE);
  if (values || scale) {
    double uv[2], faceD1[2][3];
    // With m_isoIdx 0, uv is (m_isoValue, x[0]), and the tangent is the face's derivative by v,
    // the parameter left free.
    uv[m_isoIdx] = m_isoValue;
    uv[1 - m_isoIdx] = x[0];
    XYZ facePnt, surfPnt;
    m_face->evaluate(uv, facePnt, faceD1);
    m_tangent = faceD1[1 - m_isoIdx];
    m_surface->evaluate(&x[1], surfPnt, m_D1);
    setGap(facePnt, surfPnt, values, scale);
  }
  if (jacobian) setJacobian(m_tangent, m_D1, jacobian);
  return ERR_SUCCESS;
}
