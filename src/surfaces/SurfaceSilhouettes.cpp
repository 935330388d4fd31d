// How a plane cuts the tangent cone of a surface at a point, and where a view's silhouette runs through it.
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/nodes/brep/GEdge.h"
#include "surfaces/Surface.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "Surface";

Err Surface::intersectTangentConeWithPlane(double const* uv, Plane const* plane, Arr<EdgePntVec>* out) const {
  if (out) out->clear();
  if (!uv || !plane || !out)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input to Surface::intersectTangentConeWithPlane.");
  double D1[2][3];
  if (isSingularPoint(uv, D1))
    return A_FAIL(ERR_SINGULAR, 5, "Surface::intersectTangentConeWithPlane not overridden for singular surface.");

  // At a regular point the cone is the tangent plane: the two directions lie along its line with the plane.
  double pnt[3], normal[3], dir[3];
  evaluate(uv, pnt, nullptr, nullptr, normal);
  if (vecCrossUnit(normal, plane->getNorm(), dir)) return ERR_SINGULAR;

  double planeUV[2], surfUV[2];
  if (plane->projectPntToSurf(pnt, planeUV)) return ERR_FAILURE;
  adjustUVForPeriodicities(uv, surfUV);
  for (double const sign : {1.0, -1.0}) {
    double const tangent[3] = {sign * dir[0], sign * dir[1], sign * dir[2]};
    double surfDir[2], surfTangent[3], planeDir[2];
    if (projectVec(uv, tangent, surfDir, D1)) return ERR_FAILURE;
    vecLinCom(surfDir[0], D1[0], surfDir[1], D1[1], surfTangent);
    if (plane->projectVec(planeUV, surfTangent, planeDir)) return ERR_FAILURE;
    out->extend().set(EdgePnt(surfUV, planeUV), surfDir, planeDir);
  }
  return ERR_SUCCESS;
}

Err Surface::findSingularSilhouetteDir(double const*, double const*, double* uvDir) const {
  if (uvDir) uvDir[0] = uvDir[1] = 0;
  return ERR_FAILURE;
}

Err Surface::findSilhouetteDir(double const* viewDir, double const* uv, double* uvDir, double* curvature) const {
  double unitDir[3];
  if (!viewDir || !uv || !uvDir || vecUnit(viewDir, unitDir))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Surface::findSilhouetteDir.");
  double D1[2][3], D2[2][2][3], N[3];
  evaluate(uv, nullptr, D1, D2, N);
  return findSilhouetteDir(unitDir, uv, D1, D2, N, uvDir, curvature);
}

Err Surface::findPerspectiveSilhouetteDir(double const* eye, double const* uv, double* uvDir, double* curvature) const {
  double pnt[3], D1[2][3], D2[2][2][3], N[3], viewDir[3];
  evaluate(uv, pnt, D1, D2, N);
  vecSub(pnt, eye, viewDir);
  if (vecUnit(viewDir)) return ERR_NONE_FOUND;
  return findSilhouetteDir(viewDir, uv, D1, D2, N, uvDir, curvature);
}

namespace {

// The direction conjugate to uvDir: the one along which the normal doesn't turn out of the view that uvDir looks along.
void getConjugateDir(double const (*second)[2], double const* uvDir, double* conjugate) {
  double const result[2] = {-(second[0][1] * uvDir[0] + second[1][1] * uvDir[1]),
                            second[0][0] * uvDir[0] + second[1][0] * uvDir[1]};
  conjugate[0] = result[0];
  conjugate[1] = result[1];
}

bool moves(double const (*D1)[3], double const* uvDir) {
  double tangent[3];
  vecLinCom(uvDir[0], D1[0], uvDir[1], D1[1], tangent);
  return std::abs(tangent[0]) >= DOUBLE_EPS || std::abs(tangent[1]) >= DOUBLE_EPS || std::abs(tangent[2]) >= DOUBLE_EPS;
}

}

Err Surface::findSilhouetteDir(double const* unitViewDir, double const* uv, double const (*D1)[3],
                               double const (*D2)[2][3], double const* N, double* uvDir, double* curvature) const {
  uvDir[0] = uvDir[1] = 0;
  if (curvature) *curvature = 0;
  double first[2][2], second[2][2];
  if (Err const err = computeFundamentalForms(D1, D2, N, first, second)) return err;

  auto const writeCurvature = [&](double const* along) {
    double value;
    if (curvature && !computeNormalCurvature(along, first, second, &value)) *curvature = value;
  };
  double viewUV[2];
  if (!projectVec(uv, unitViewDir, viewUV, D1)) {
    writeCurvature(viewUV);
    getConjugateDir(second, viewUV, uvDir);
    if (!vecUnit2d(uvDir) && moves(D1, uvDir)) return ERR_SUCCESS;
  }

  if (Err const err = findSingularSilhouetteDir(uv, unitViewDir, uvDir)) return err;
  double conjugate[2];
  getConjugateDir(second, uvDir, conjugate);
  writeCurvature(conjugate);
  return ERR_SUCCESS;
}
