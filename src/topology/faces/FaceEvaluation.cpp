#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Face";

// Points and vectors

void Face::evaluate(double const* uv, double* pnt, double (*d1)[3], double (*d2)[2][3], double* normal) const {
  m_pSurf->evaluate(uv, pnt, d1, d2, normal);
  if (normal && isNormalFlipped()) vecScale(normal, -1, normal);
}

Err Face::evaluateAtCenterOfEnvelope(double* pnt, double (*d1)[3], double (*d2)[2][3], double* normal,
                                     double (*firstForm)[2]) const {
  if (!m_pSurf) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Face has no surface.");
  Err const err = m_pSurf->evaluateAtCenterOfEnvelope(pnt, d1, d2, normal, firstForm);
  if (!err && normal && isNormalFlipped()) vecScale(normal, -1, normal);
  return err;
}

Err Face::projectPntToSurf(double const* pnt, double* uv, double* dist) const {
  return m_pSurf->projectPntToSurf(pnt, uv, dist);
}

Err Face::projectVec(double const* uv, double const* vec, double* out, double (*d1)[3]) const {
  if (!m_pSurf) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::projectVec.");
  return m_pSurf->projectVec(uv, vec, out, d1);
}

Err Face::computeFaceNormalCurvature(double const* uv, double const* dir, double* curvature) const {
  if (curvature) *curvature = 0;
  if (!uv || !dir || !curvature) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::computeNormalCurvature.");
  if (!m_pSurf) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
  if (Err const err = computeNormalCurvature(getSurface(), uv, dir, curvature)) return err;
  if (isNormalFlipped()) *curvature = -*curvature;
  return ERR_SUCCESS;
}

// The kind of surface

bool Face::isPlanar() const { return surfaceType() == SURF_TYPE_PLANE; }
bool Face::isParallelToVec(double const* vec) const { return m_pSurf->isParallelToVec(vec); }
bool Face::isParamCyclic(int param, double* period) const { return m_pSurf->isParamCyclic(param, period); }

static AxialSurface const* getAxialSurface(Face const* face) {
  switch (face->surfaceType()) {
    case SURF_TYPE_CYLSURF:
      return surfaceCast<CylSurf>(face->getSurface());
    case SURF_TYPE_CONESURF:
      return surfaceCast<ConeSurf>(face->getSurface());
    case SURF_TYPE_SURFREV:
      return surfaceCast<SurfRev>(face->getSurface());
    default:
      return nullptr;
  }
}

bool Face::isRevolved(int* kind, double* axis, double* origin, double* xVec, double* yVec) const {
  AxialSurface const* const surface = getAxialSurface(this);
  if (!surface) return false;
  if (kind) *kind = 0;
  surface->getVecs(xVec, yVec, axis, origin);
  return true;
}

bool Face::isBackFacingPlane(double const* viewDir, bool allowFlagged, bool wideFlags) const {
  if (!isPlanar()) return false;
  bool const isTwoSided = isFlagSet(wideFlags ? GF_TWO_SIDED | GF_TWO_SIDED_IN_GRAPHICS : GF_TWO_SIDED);
  if (isTwoSided && !allowFlagged) return false;
  XYZ normal;
  evaluate(UV(0, 0), nullptr, nullptr, nullptr, normal);
  double const towardsView = vecDot(normal, viewDir);
  return towardsView < -DOUBLE_EPS || (isTwoSided && towardsView > DOUBLE_EPS);
}

Err Face::mayHaveConvexities(bool* may) const {
  if (!may) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::mayHaveConvexities.");
  *may = false;
  Surface const* const surface = getSurface();
  if (!surface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null surface.");
  bool surfaceMay = false;
  if (surface->mayHaveConvexities(&surfaceMay)) return ERR_FAILURE;
  *may = surfaceMay;
  return ERR_SUCCESS;
}

Err Face::mayHaveConcavities(bool* may) const {
  if (!may) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Face::mayHaveConcavities.");
  Surface const* const surface = getSurface();
  if (!surface) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null surface.");
  return surface->mayHaveConcavities(isNormalFlipped(), may);
}

Err Face::isIsoparametricCurveLinear(int param, double value, bool* linear) const {
  Surface const* const surface = getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
  return surface->isIsoparametricCurveLinear(param, value, linear);
}
