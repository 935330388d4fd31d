// How edges turn within their faces, and where the faces lie beside them.

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

// Measures how an edge bends within a face and which way the face lies from it. Each curvature is
// signed by the face's normal and taken along the edge's own direction, not the face's loop. The
// refined curvature comes from the intersection of the two surfaces and falls back on the
// derivatives of the stored run. The normals in the faces follow the same pattern: a refined
// tangent if a point is given and refinement works, otherwise the plain one.
static char const A_SOURCE[] = "Edge";

// The part of d1 x d2 along the face normal, divided by the cubed speed, doesn't depend on how
// fast t runs. On a flat circle of radius 2 passed at speed 4, d2 has length 8, so the result is 4
// * 8 / 64 = 0.5, positive if the edge turns towards normal x d1.
Err Edge::computeGeodesicCurvature(int side, double t, double* curvature) const {
  if ((side != 0 && side != 1) || !curvature || !m_face[side]) return ERR_BAD_ARGUMENTS;
  XYZ pnt, d1, d2, across, normal;
  if (evalxyz(t, pnt, d1, d2)) return ERR_FAILURE;
  double const speed = d1.length();
  if (speed <= DOUBLE_EPS) return ERR_SINGULAR;
  vecCross(d1, d2, across);
  EdgePnt edgePnt;
  if (evalUV(t, &edgePnt)) return ERR_FAILURE;
  getFace(side)->evaluate(edgePnt[side], pnt, /*d1=*/nullptr, /*d2=*/nullptr, normal);
  if (normal.isZero()) return A_FAIL(ERR_FAILURE, 5, "Face normal could not be evaluated.");
  *curvature = vecDot(across, normal) / (speed * speed * speed);
  return ERR_SUCCESS;
}

Err Edge::computeRefinedGeodesicCurvature(int side, double t, EdgePnt const& pnt, TessEpsCntrl const& tol,
                                          double* curvature, bool* usedFallback) const {
  if (curvature) *curvature = 0;
  if (usedFallback) *usedFallback = false;
  if ((side != 0 && side != 1) || !curvature) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Edge::computeRefinedGeodesicCurvature.");
  }
  EdgePntVec pntVec;
  Surface const* const surface0 = m_face[0] ? getFace(0)->getSurface() : nullptr;
  Surface const* const surface1 = m_face[1] ? getFace(1)->getSurface() : nullptr;
  double refined = 0;
  // The refined way needs the surfaces of both faces, so an edge with one face goes straight to
  // the fallback. Only the requested side's curvature is asked for.
  if (!evalRefinedUVDirs(t, pnt, &pntVec, /*keepChordDir=*/true) && surface0 && surface1 &&
      !computeCurvatureOfSurfInt(surface0, surface1, pntVec, tol, /*curvature=*/nullptr, side == 0 ? &refined : nullptr,
                                 side == 1 ? &refined : nullptr)) {
    *curvature = getFace(side)->isNormalFlipped() ? -refined : refined;
    return ERR_SUCCESS;
  }
  // The fallback writes its result last, so after a failure the curvature is still the 0 set
  // above. Its error codes all become ERR_FAILURE here.
  if (computeGeodesicCurvature(side, t, curvature)) return ERR_FAILURE;
  if (usedFallback) *usedFallback = true;
  return ERR_SUCCESS;
}

Err Edge::computeEdgeNormalsInFaces(double t, bool usePnt, EdgePnt const* pnt, XYZ* normal0, XYZ* normal1,
                                    bool* refined) const {
  XYZ* const normals[2] = {normal0, normal1};
  for (XYZ* normal : normals)
    if (normal) *normal = XYZ();
  if (refined) *refined = false;
  // The negated form of the range test also rejects a NaN. A t that rounding has pushed past an
  // end by less than 1e-9 is accepted.
  if (!(t > -1e-9 && t < 1.000000001) || (!normal0 && !normal1) || (usePnt && !pnt)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for Edge::computeEdgeNormalsInFaces.");
  }
  if (!m_face[0] && !m_face[1]) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for Edge::computeEdgeNormalsInFaces: the edge has no faces.");
  }
  if (!(normal0 && m_face[0]) && !(normal1 && m_face[1])) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for Edge::computeEdgeNormalsInFaces: no usable output was requested.");
  }

  XYZ tangent;
  bool isRefined = false;
  if (usePnt && evalRefinedDir(t, pnt, /*side=*/-1, tangent, /*vec=*/nullptr, &isRefined)) {
    A_WARN(5, "Edge::evalRefinedDir failed in Edge::computeEdgeNormalsInFaces - resorting to an approximation.");
  }
  if (refined) *refined = isRefined;
  // evalRefinedDir can succeed with a plain tangent, so the flag decides here and not the error
  // code.
  if (!isRefined) {
    XYZ unused;
    if (evalxyz(t, unused, tangent, /*d2=*/nullptr)) return ERR_FAILURE;
    if (tangent.unit()) return A_FAIL(ERR_FAILURE, 5, "Singular point of edge in Edge::computeEdgeNormalsInFaces.");
  }
  EdgePnt ownPnt;
  if (!usePnt && evalUV(t, &ownPnt)) return ERR_FAILURE;

  // Both faces are evaluated even if one output is null, so a degenerate normal on either side
  // fails the call. By then normal0 may already be filled.
  for (int side : {0, 1}) {
    if (!m_face[side]) continue;
    XYZ place, faceNormal, inward;
    getFace(side)->evaluate((usePnt ? *pnt : ownPnt)[side], place, /*d1=*/nullptr, /*d2=*/nullptr, faceNormal);
    vecCross(faceNormal, tangent, inward);
    if (inward.unit()) {
      return A_FAIL(ERR_SINGULAR, 8, "Singularity at an interior point of an edge. Please file a bug report.");
    }
    // With the face normal along z and the tangent along x, the cross product is y, to the left of
    // the edge. If the face's loop runs against the edge, the face lies on the other side and the
    // sign turns.
    if (normals[side]) *normals[side] = runsWithLoop(side) ? inward : -inward;
  }
  return ERR_SUCCESS;
}
