/*
 * Gives root searches a number at a point of a face that is zero on the silhouette, and tells them
 * the view behind it. One class leaves the number to a closed form, the other multiplies the face
 * normal by a fixed direction. Both answer getViewInfo in the same order: clear, refuse null
 * pointers, then fill in, so that a refused call leaves zeros and not old values.
 */
#include "VHLR/silhouettes/SilhouetteFuncOnFace.h"

#include "VHLR/silhouettes/SilhouetteGeometry.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FunctionOnFace";

void SilhouetteFuncOnFace::clearViewInfo(ProjectionMethodType* type, double* viewDir, double* eye) {
  if (type) *type = ProjectionUnset;
  if (viewDir) vecZero(viewDir);
  if (eye) vecZero(eye);
}

Err SilhouetteFuncOnFace::copyViewInfo(SilhouetteViewInfo const& view, ProjectionMethodType* type, double* viewDir,
                                       double* eye) {
  *type = view.projectionMethod;
  // Only the vector that fits the projection is written; the other keeps the zeros from
  // clearViewInfo. In the default case the type keeps the view's value, though the call fails.
  switch (*type) {
    case ProjectionParallel:
      std::copy_n(&view.viewDir[0], 3, viewDir);
      return ERR_SUCCESS;
    case ProjectionPerspective:
      std::copy_n(&view.eyePoint[0], 3, eye);
      return ERR_SUCCESS;
    default:
      return ERR_FAILURE;
  }
}

// --- For closed forms

double SilFuncOnFaceForSilhouetteGeometry::operator()(double const* uv) const { return m_geometry->evaluate(uv); }

// With one direction for the whole view only the normal changes along an arc; from an eye the line
// of sight changes too.
bool SilFuncOnFaceForSilhouetteGeometry::isSinusoidalOnArcs() const {
  return m_geometry->getView()->projectionMethod == ProjectionParallel;
}

bool SilFuncOnFaceForSilhouetteGeometry::mayUseAnalyticRoots() const { return m_geometry->mayUseAnalyticRoots(); }

Err SilFuncOnFaceForSilhouetteGeometry::getViewInfo(ProjectionMethodType* type, double viewDir[3],
                                                    double eye[3]) const {
  clearViewInfo(type, viewDir, eye);
  if (!type || !viewDir || !eye || !m_geometry) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SilFuncOnFaceForSilhouetteGeometry::getViewInfo.");
  }
  if (copyViewInfo(*m_geometry->getView(), type, viewDir, eye)) {
    return A_FAIL(ERR_FAILURE, 8, "Unexpected projection type.");
  }
  return ERR_SUCCESS;
}

// --- For straight silhouettes

double SilFuncOnFaceForLineInOrthoView::operator()(double const* uv) const {
  XYZ pnt, normal;
  m_face->evaluate(uv, pnt, /*d1=*/nullptr, /*d2=*/nullptr, normal);
  // The direction (0, 0, -1) gives -0.8 for the normal (0.6, 0, 0.8) and 0 for (1, 0, 0).
  return vecDot(normal, m_viewDir);
}

Err SilFuncOnFaceForLineInOrthoView::getViewInfo(ProjectionMethodType* type, double viewDir[3], double eye[3]) const {
  clearViewInfo(type, viewDir, eye);
  if (!type || !viewDir || !eye) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SilFuncOnFaceForLineInOrthoView::getViewInfo.");
  }
  *type = ProjectionParallel;
  std::copy_n(&m_viewDir[0], 3, viewDir);
  return ERR_SUCCESS;
}
