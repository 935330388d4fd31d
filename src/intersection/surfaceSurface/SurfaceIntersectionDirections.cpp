#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/surfaceSurface/TangentContactDirections.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

void appendDir(EdgePntVec const& pntVec, double const* dir, Arr<EdgePntVec>* pntVecs, Arr<double[3]>* dirs) {
  pntVecs->append(pntVec);
  if (dirs) dirs->append(dir);
}

// Where the surfaces cross, their curve runs across both normals.
Err findCrossingDirs(SurfacePnt const (&pnts)[2], double const (*normals)[3], Arr<EdgePntVec>* pntVecs,
                     Arr<double[3]>* dirs) {
  double dir[3], reversed[3], uvDirs[2][2];
  vecCross(normals[0], normals[1], dir);
  if (vecUnit(dir))
    return A_FAIL(ERR_FAILURE, 5,
                  "vecsAreParallel says vectors are not parallel, but vecUnit cannot unitize their cross-product.");
  for (int i = 0; i < 2; ++i)
    if (pnts[i].surface->projectVec(pnts[i].uv, dir, uvDirs[i])) return ERR_FAILURE;
  EdgePntVec pntVec;
  pntVec.set(EdgePnt(pnts[0].uv, pnts[1].uv), uvDirs[0], uvDirs[1]);
  appendDir(pntVec, dir, pntVecs, dirs);
  pntVec.reverseDir();
  vecScale(dir, -1, reversed);
  appendDir(pntVec, reversed, pntVecs, dirs);
  return ERR_SUCCESS;
}

// The collapsed parameter i of a singular point doesn't move the point, so the direction alone doesn't tell how it changes
// on the way out: that follows from both surfaces having one normal curvature along the curve.
Err completeSingularSide(SurfacePnt const& singular, SurfacePnt const& regular, int side, EdgePntVec* pntVec) {
  char const unhandled[] = "Unhandled type of singularity.";
  double D1[2][3], D2[2][2][3], regularD1[2][3], regularD2[2][2][3], normal[3];
  singular.surface->evaluate(pntVec->m_pnt[side], nullptr, D1, D2);
  bool const collapses[2] = {vecIsNull(D1[0]), vecIsNull(D1[1])};
  if (collapses[0] == collapses[1]) return A_FAIL(ERR_FAILURE, 5, "%s", unhandled);
  int const i = collapses[0] ? 0 : 1, j = 1 - i;
  double const tol = singular.surface->surfaceType() == SURF_TYPE_HERMITESURF ? 1e-6 : DOUBLE_EPS;
  double const speedSqr = vecDot(D1[j], D1[j]);
  if (vecLength(D2[i][i]) > tol || speedSqr * speedSqr <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "%s", unhandled);

  regular.surface->evaluate(pntVec->m_pnt[1 - side], nullptr, regularD1, regularD2, normal);
  double curvature = 0;
  if (computeNormalCurvature(pntVec->m_dir[1 - side], regularD1, regularD2, normal, &curvature))
    return A_FAIL(ERR_FAILURE, 5, "Failed to compute normal curvature at a regular point.");
  auto const getNormalPart = [&](double const* second) {
    double across[3];
    vecDecompose(second, D1[j], nullptr, across);
    return vecDot(across, normal) / speedSqr;
  };
  double const twist = 2 * getNormalPart(D2[i][j]), missing = curvature - getNormalPart(D2[j][j]);
  if (std::abs(twist) >= DOUBLE_EPS)
    pntVec->m_dir[side][i] = missing / twist * pntVec->m_dir[side][j];
  else if (std::abs(missing) >= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "%s", unhandled);
  return ERR_SUCCESS;
}

// Hands entries that lie on the regular surface's tangent plane over to that surface.
Err replaceTangentPlane(Plane const& tangentPlane, SurfacePnt const& regular, int side, Arr<EdgePntVec>* pntVecs,
                        Arr<double[3]>* dirs) {
  for (EdgePntVec& pntVec : *pntVecs) {
    double dir[3], uvDir[2];
    if (tangentPlane.evaluateVec(pntVec.m_pnt[1], pntVec.m_dir[1], dir)) return ERR_FAILURE;
    if (vecUnit(dir)) return A_FAIL(ERR_SINGULAR, 5, "Severe singularity for surface intersection.");
    if (regular.surface->projectVec(regular.uv, dir, uvDir))
      return A_FAIL(ERR_FAILURE, 5, "projectVec failed at a regular point.");
    pntVec.m_pnt.set(1, regular.uv);
    pntVec.m_dir.set(1, uvDir);
    if (side == 0) pntVec.swapSides();
    if (dirs) dirs->append(dir);
  }
  return ERR_SUCCESS;
}

}

Err findSurfIntDirs(Surface const* s1, double const* uv1, Surface const* s2, double const* uv2,
                    Arr<EdgePntVec>* pntVecs, Arr<double[3]>* dirs, TangentSurfIntInfo* info) {
  if (pntVecs) pntVecs->clear();
  if (dirs) dirs->clear();
  if (info) info->clear();
  if (!s1 || !s2 || !uv1 || !uv2 || !(pntVecs || dirs || info))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to findSurfIntDirs.");
  Arr<EdgePntVec> scratch;
  if (!pntVecs) pntVecs = &scratch;

  SurfacePnt const pnts[2] = {{s1, uv1}, {s2, uv2}};
  bool const isSingular[2] = {s1->isSingularPoint(uv1), s2->isSingularPoint(uv2)};
  if (isSingular[0] && isSingular[1]) return ERR_SINGULAR;
  double places[2][3], normals[2][3];
  for (int i = 0; i < 2; ++i) pnts[i].surface->evaluate(pnts[i].uv, places[i], nullptr, nullptr, normals[i]);
  if (!isSingular[0] && !isSingular[1]) {
    if (!areSurfacesTangent(pnts, normals[0], normals[1])) return findCrossingDirs(pnts, normals, pntVecs, dirs);
    return findTangentSurfIntDirs(pnts, pntVecs, dirs, info) ? ERR_SINGULAR : ERR_SUCCESS;
  }

  // The curve leaves a singular point along the rulings in which the tangent cone there meets the other tangent plane. At
  // a smooth pole the cone is flat: without such a ruling the surfaces touch there.
  int const side = isSingular[0] ? 1 : 0;  // of the regular surface
  SurfacePnt const &singular = pnts[1 - side], &regular = pnts[side];
  Plane const tangentPlane(normals[side], places[side]);
  Err err = singular.surface->intersectTangentConeWithPlane(singular.uv, &tangentPlane, pntVecs);
  if (err == ERR_SINGULAR || (!err && pntVecs->empty() && vecsAreParallelExact(normals[0], normals[1]))) {
    if (findTangentSurfIntDirs(pnts, pntVecs, dirs, info)) return ERR_SINGULAR;
  } else if (err) {
    return ERR_FAILURE;
  } else if ((err = replaceTangentPlane(tangentPlane, regular, side, pntVecs, dirs))) {
    return err;
  }
  for (EdgePntVec& pntVec : *pntVecs)
    if (completeSingularSide(singular, regular, 1 - side, &pntVec)) return ERR_FAILURE;
  return ERR_SUCCESS;
}
