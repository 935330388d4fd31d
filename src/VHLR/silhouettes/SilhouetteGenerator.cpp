/*
 * Values the silhouette equation at a point of a face and measures how far a tracer may step from
 * there. The derived class supplies the line of sight and the normal, whose product is the
 * function for the root searches. getStep takes its length from getStepLen3d, which goes by the
 * curvature or, where that is nil, by a trial run of the corrector. That run sets m_solver anew,
 * so what a tracer had set there through getSolver() is lost.
 */
#include "VHLR/silhouettes/SilhouetteGenerator.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SilhouetteGenerator";

namespace {

constexpr int MAX_ITS = 15;
constexpr int NUM_BOUNDARY_SAMPLES = 5;  // two silhouettes may end on one straight edge, and its ends tell of neither

}

SilhouetteGenerator::SilhouetteGenerator(Face const* face, SilhouetteViewInfo const* viewInfo,
                                         TessEpsCntrl const* tessEps)
    : m_pFace(face), m_pTessEps(tessEps), m_pViewInfo(viewInfo) {
  A_REQUIRE(face && face->getSurface());
  // This only warns, and the object is made all the same. viewInfo is read here and can't be null.
  if (viewInfo->projectionMethod == ProjectionUnset) {
    A_WARN(8, "Invalid viewInfo for SilhouetteGenerator constructor.");
  }
}

double SilhouetteGenerator::silhouetteEquation(double const uv[2]) const {
  XYZ view, normal;
  // ERR_SINGULAR counts as a failure too, so a pole yields UNSET_DOUBLE, which a caller must not
  // take for a positive value of the function.
  if (getViewVecAndFaceData(uv, view, /*xyz=*/nullptr, /*D1=*/nullptr, /*D2=*/nullptr, normal)) {
    return A_FAIL(UNSET_DOUBLE, 5, "getViewVecAndFaceData failed in SilhouetteGenerator::silhouetteEquation.");
  }
  return vecDot(view, normal);
}

Err SilhouetteGenerator::getViewDirNormalCurvature(double const uv[2], double* k) const {
  *k = 0;
  if (!uv) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SilhouetteGenerator::getViewDirNormalCurvature.");
  }
  XYZ view;
  if (getViewVecAndFaceData(uv, view, /*xyz=*/nullptr, /*D1=*/nullptr, /*D2=*/nullptr, /*normal=*/nullptr)) {
    return ERR_FAILURE;
  }
  Surface const* const surface = m_pFace->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Missing surface.");
  UV dir;
  if (surface->findSilhouetteDir(view, uv, dir, k)) return ERR_FAILURE;
  // The curvature comes from the surface, which doesn't know how the face is turned: 0.5 becomes
  // -0.5 on a face with a flipped normal.
  if (m_pFace->isNormalFlipped()) *k = -*k;
  return ERR_SUCCESS;
}

Err SilhouetteGenerator::checkNormal(double const* normal) {
  bool const isNull = normal && std::abs(normal[0]) <= DOUBLE_EPS && std::abs(normal[1]) <= DOUBLE_EPS &&
                      std::abs(normal[2]) <= DOUBLE_EPS;
  return isNull ? ERR_SINGULAR : ERR_SUCCESS;
}

int SilhouetteGenerator::getNumBoundarySamples(Face const*) const { return NUM_BOUNDARY_SAMPLES; }

// --- Steps

Err SilhouetteGenerator::getStep(double const uv[2], double const dirUV[2], double tol, double duv[2], double dxyz[3],
                                 double* scale) {
  Surface const* const surface = m_pFace->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Missing surface.");
  XYZ tangent;
  // Squares are compared, hence the squared limit. A tangent of no length would leave the factor
  // below with a division by zero.
  if (surface->evaluateVec(uv, dirUV, tangent) || vecDot(tangent, tangent) < DOUBLE_EPS * DOUBLE_EPS) {
    return ERR_FAILURE;
  }
  double length, lengthSqr;
  // Without a known length the step is tol itself, so the tracer still moves on. A tangent of
  // length 2 and a lengthSqr of 0.25 give the factor 0.25, and dxyz is 0.5 long.
  if (getStepLen3d(uv, dirUV, tol, &length, &lengthSqr)) lengthSqr = tol * tol;
  double const factor = std::sqrt(lengthSqr / vecDot(tangent, tangent));
  duv[0] = dirUV[0] * factor;
  duv[1] = dirUV[1] * factor;
  vecScale(tangent, factor, dxyz);
  if (scale) *scale = factor;
  return ERR_SUCCESS;
}

namespace {

struct StepLength {
  double* length;
  double* lengthSqr;

  Err set(double len, double lenSqr) const {
    *length = len;
    *lengthSqr = lenSqr;
    return ERR_SUCCESS;
  }
};

}

Err SilhouetteGenerator::getStepLen3d(double const uv[2], double const dirUV[2], double tol, double* len,
                                      double* lenSq) {
  if (tol <= DOUBLE_EPS) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "SilhouetteGenerator::getStepLen3d");
  Surface const* const surface = m_pFace->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Missing surface.");
  XYZ pnt, normal;
  double D1[2][3], D2[2][2][3], first[2][2], second[2][2], curvature;
  surface->evaluate(uv, pnt, D1, D2, normal);
  if (computeFundamentalForms(D1, D2, normal, first, second) ||
      computeNormalCurvature(dirUV, first, second, &curvature)) {
    return ERR_FAILURE;
  }
  StepLength const result{len, lenSq};
  if (std::abs(curvature) > DOUBLE_EPS) {
    // A chord of length L sags by about L * L * curvature / 8, so this one sags by half of tol.
    // With tol 0.01 and curvature 0.5 the square is 0.08 and the length about 0.28.
    double const sqr = 8 * tol / (2 * std::abs(curvature));
    return result.set(sqr > DOUBLE_EPS * DOUBLE_EPS ? std::sqrt(sqr) : 0, sqr);
  }

  // Flat along the silhouette: how far the corrector moves a point one unit ahead tells how much the silhouette turns. That may
  // be farther than a small face reaches.
  XYZ tangent;
  if (surface->evaluateVec(uv, dirUV, tangent)) return ERR_FAILURE;
  double const speed = tangent.length();
  if (speed < DOUBLE_EPS) return ERR_FAILURE;
  XYZ const unitDir = tangent * (1 / speed);
  // The distance is halved until the corrector finds a point: with tol 0.1 it tries 1, 0.5, 0.25
  // and 0.125, then gives up, and getStep falls back on tol.
  for (double dist = 1; dist > tol; dist /= 2) {
    UV const ahead = UV(uv) + UV(dirUV) * (dist / speed);
    UV corrected;
    if (m_solver.set(this, pnt + unitDir * dist, unitDir, m_scaleU, m_scaleV, MAX_ITS)) return ERR_FAILURE;
    if (m_solver.solveForUV(ahead, corrected)) continue;
    XYZ pntAhead, correctedPnt;
    surface->evaluate(ahead, pntAhead);
    surface->evaluate(corrected, correctedPnt);
    double const ratio = vecDist(pntAhead, correctedPnt) / m_pTessEps->getTessTol();
    // The deviation grows roughly with the square of the distance, hence the root: at dist 1 a
    // deviation of 4 tolerances gives 0.5. A ratio up to 1 keeps dist, which also avoids dividing
    // by zero.
    double const length = ratio <= 1 ? dist : dist * std::sqrt(1 / ratio);
    return result.set(length, length * length);
  }
  return ERR_FAILURE;
}

// --- As a function on the face

Err SilFuncOnFaceForSilhouetteGenerator::getViewInfo(ProjectionMethodType* type, double viewDir[3],
                                                     double eye[3]) const {
  clearViewInfo(type, viewDir, eye);
  if (!m_generator || !type || !viewDir || !eye) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SilFuncOnFaceForSilhouetteGenerator::getViewInfo.");
  }
  if (copyViewInfo(*m_generator->getViewInfo(), type, viewDir, eye)) {
    return A_FAIL(ERR_FAILURE, 8, "Unexpected projection type.");
  }
  return ERR_SUCCESS;
}
