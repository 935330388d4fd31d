// How an edge and a surface that it touches curve, compared along the surface's normal.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/SurfaceQueries.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/brep/GFace.h"
#include "surfaces/Surface.h"

// Measures, where an edge runs tangent to a surface, how strongly both curve along the surface's
// normal. The edge's curvature vector comes from its two surfaces or, when a face is missing, from
// its own derivatives, and is projected on the normal. The surface's value is its curvature in the
// edge's direction. A direction, derivatives and normal that the caller already has are used as
// given; otherwise they are evaluated here.
static char const A_SOURCE[] = "SurfaceUtil";

namespace {

// The curvature vector of an edge between two faces is that of the intersection of their surfaces.
Err findCurvatureBetweenFaces(GEdge const& edge, EdgePntVec const& pntVec, TessEpsCntrl const& tols,
                              double* curvature) {
  // Both faces are dereferenced untested, so the caller must have found them non-null first.
  Surface const* const surfaces[2] = {edge.m_face[0]->getSurface(), edge.m_face[1]->getSurface()};
  if (!surfaces[0] || !surfaces[1]) return A_FAIL(ERR_FAILURE, 5, "Null surface.");
  return computeCurvatureOfSurfInt(surfaces[0], surfaces[1], pntVec, tols, curvature);
}

Err findCurvatureOfFreeEdge(GEdge const& edge, double t, double* curvature) {
  double d1[3], d2[3], k = 0;
  if (Err const err = edge.evalxyz(t, nullptr, d1, d2)) return err;
  return GCurve::curvature(d1, d2, nullptr, &k, curvature);
}

}

Err computeEdgeSurfNormalCurvatures(GEdge const* edge, double t, EdgePnt const& approx, Surface const* surface,
                                    double const* uv, TessEpsCntrl const& tols, double* edgeCurvature,
                                    double* surfCurvature, bool* flag, double const* edgeDir,
                                    EdgePntVec const* edgePntVec, double const (*D1)[3], double const (*D2)[2][3],
                                    double const* norm) {
  // Cleared before the checks, so both curvatures read as zero after a failure.
  if (edgeCurvature) *edgeCurvature = 0;
  if (surfCurvature) *surfCurvature = 0;
  if (flag) *flag = false;
  if (!edge || !surface || !uv || (!edgeCurvature && !surfCurvature))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for computeEdgeSurfNormalCurvatures.");

  double ownDir[3];
  EdgePntVec ownPntVec;
  // Direction and points come from one evaluation; if either is missing, both are replaced so that
  // they match.
  if (!edgeDir || !edgePntVec) {
    if (Err const err = edge->evalRefinedDir(t, &approx, -1, ownDir, &ownPntVec, nullptr)) return err;
    edgeDir = ownDir;
    edgePntVec = &ownPntVec;
  }
  double ownD1[2][3], ownD2[2][2][3], ownNorm[3];
  if (!D1 || !D2 || !norm) {
    surface->evaluate(uv, nullptr, ownD1, ownD2, ownNorm);
    D1 = ownD1;
    D2 = ownD2;
    norm = ownNorm;
  }
  if (!vecsAreOrthogonal(edgeDir, norm))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Non-tangency point for computeEdgeSurfNormalCurvatures.");

  // A straight edge and a plane keep the value zero without being evaluated. For a straight edge
  // the flag also stays false, even between two faces.
  bool const isStraight = edge->numPnts() == 2, isPlane = surface->surfaceType() == SURF_TYPE_PLANE;
  double curvature[3] = {0, 0, 0}, surfValue = 0;
  if (!isStraight) {
    bool const isShared = edge->m_face[0] && edge->m_face[1];
    if (Err const err = isShared ? findCurvatureBetweenFaces(*edge, *edgePntVec, tols, curvature)
                                 : findCurvatureOfFreeEdge(*edge, t, curvature))
      return err;
    if (flag) *flag = isShared;
  }
  if (!isPlane) {
    double uvDir[2];
    // The normal curvature takes its direction in parameters, so the edge's direction is first
    // expressed in uv.
    if (Err const err = surface->projectVec(uv, edgeDir, uvDir, D1)) return err;
    if (Err const err = computeNormalCurvature(uvDir, D1, D2, norm, &surfValue)) return err;
  }
  // Both numbers refer to the same normal, so their signs can be compared.
  if (edgeCurvature) *edgeCurvature = vecDot(curvature, norm);
  if (surfCurvature) *surfCurvature = surfValue;
  return ERR_SUCCESS;
}
