#include "VHLR/silhouettes/SilSolver.h"

#include "VHLR/silhouettes/SilhouetteGenerator.h"
#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "surfaces/Surface.h"
#include "surfaces/SurfaceTypeName.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SilhouetteGenerator";

namespace {

constexpr int MAX_ITS = 10;
constexpr int MAX_HALVINGS = 2;

}

SilSolver::SilSolver() : NewtonSolver(2, 2, MAX_ITS, MAX_HALVINGS), m_result(2) {}

Err SilSolver::set(SilhouetteGenerator const* generator, double const point[3], double const dir[3], double scaleU,
                   double scaleV, int maxIts) {
  if (!generator || !point || !dir || maxIts < 1) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SilSolver::set");
  }
  setMaxNumIts(maxIts);
  m_pGen = generator;
  m_dir = dir;
  (void)m_dir.unit();
  m_point = point;
  if (!generator->getFace()) return A_FAIL(ERR_FAILURE, 5, "Null face");
  m_pSurface = generator->getFace()->getSurface();
  if (!m_pSurface) return A_FAIL(ERR_FAILURE, 5, "Null surface");
  m_scaleU = std::max(scaleU, DOUBLE_EPS);
  m_scaleV = std::max(scaleV, DOUBLE_EPS);
  m_valid = true;
  return ERR_SUCCESS;
}

Err SilSolver::solveForUV(double const uvGuess[2], double uvOut[2]) {
  if (!m_valid) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid SilSolver.");
  m_result[0] = uvGuess[0] * m_scaleU;
  m_result[1] = uvGuess[1] * m_scaleV;
  if (solve(m_result, &m_result)) return ERR_FAILURE;
  uvOut[0] = m_result[0] / m_scaleU;
  uvOut[1] = m_result[1] / m_scaleV;
  return ERR_SUCCESS;
}

Err SilSolver::eval(Arr<double> const& vars, Arr<double>* values, Matrix* jacobian, double* scale) {
  if (!m_valid) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid SilSolver.");
  UV const uv(vars[0] / m_scaleU, vars[1] / m_scaleV);
  if (values && evalValues(uv, values, scale)) return ERR_FAILURE;
  return jacobian ? evalJacobian(uv, jacobian) : ERR_SUCCESS;
}

Err SilSolver::evalValues(double const* uv, Arr<double>* values, double* scale) {
  XYZ pnt;
  if (m_pGen->getViewVecAndFaceData(uv, m_view, pnt, m_D1, m_D2, m_normal)) {
    (*values)[0] = (*values)[1] = UNSET_DOUBLE;
    return ERR_FAILURE;
  }
  (*values)[0] = vecDot(m_normal, m_view);
  (*values)[1] = vecDot(pnt - m_point, m_dir);
  if (scale) *scale = maxScaledCoordinateOfVectors(pnt, m_point, 3, m_dir);
  return ERR_SUCCESS;
}

// The normal turns, and the line of sight is taken to stay: what it changes by lies in the tangent plane.
Err SilSolver::evalJacobian(double const* uv, Matrix* jacobian) const {
  double first[2][2], second[2][2];
  UV view;
  Err err = computeFundamentalForms(m_D1, m_D2, m_normal, first, second);
  if (!err) err = m_pSurface->projectVec(uv, m_view, view, m_D1);
  Matrix& J = *jacobian;
  if (err) {
    reportSingularJacobian(err, uv);
    J[0][0] = J[0][1] = J[1][0] = J[1][1] = 0;
    return ERR_FAILURE;
  }
  J[0][0] = -(second[0][0] * view.u + second[1][0] * view.v) / m_scaleU;
  J[0][1] = -(second[0][1] * view.u + second[1][1] * view.v) / m_scaleV;
  J[1][0] = vecDot(m_D1[0], m_dir) / m_scaleU;
  J[1][1] = vecDot(m_D1[1], m_dir) / m_scaleV;
  return ERR_SUCCESS;
}

void SilSolver::reportSingularJacobian(Err err, double const* uv) const {
  Face const* const face = m_pGen->getFace();
  double corners[2][2];
  (void)m_pSurface->getEnvelopeCorners(corners);
  JournalData::fyiComment(AString::format(
      "%s Face = 0x%p (id = %d), surface type = %s, envelope = ([%.12lf, %.12lf], [%.12lf, %.12lf]), uv = (%.12lf, "
      "%.12lf), m_view = (%.12lf, %.12lf, %.12lf)",
      err == ERR_SINGULAR ? "Singular point in SilSolver::eval." : "Failure in SilSolver::eval.",
      static_cast<void const*>(face), face ? face->getTag() : -1, getSurfTypeStr(m_pSurface->surfaceType()),
      corners[0][0], corners[0][1], corners[1][0], corners[1][1], uv[0], uv[1], m_view.x, m_view.y, m_view.z));
}
