// Points, derivatives and tangents of edges in space.

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceQueries.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "surfaces/analytic/Plane.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

// Turns a parameter from 0 to 1 into a point, derivatives or a tangent in space by way of the UVs
// on a face's surface. One evalxyz measures t along a face's loop; the other measures it along the
// edge and calls the first with t turned round where needed. Tangents can be refined with both
// surfaces, and where that fails they come from the stored run, with the refined flag left false.
// For display, a pair of UVs is moved to where the two surfaces meet.
static char const A_SOURCE[] = "Edge";

Err Edge::evalxyz(double t, Face const* face, double* xyz, double* d1, double* d2) const {
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Edge::evalxyz.");
  int const side = getSide(face);
  if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Corrupt topology");
  bool const wantsDerivs = d1 || d2;
  UV uv, duv, d2uv;
  // The UV derivatives are requested only as far as needed: the first for d1 or d2, the second for
  // d2 alone. The second derivative in space depends on both.
  if (evalUVAlongFaceLoop(t, side, uv, wantsDerivs ? &duv.u : nullptr, d2 ? &d2uv.u : nullptr)) return ERR_FAILURE;
  if (xyz && !wantsDerivs) {
    face->evaluate(uv, xyz);
    return ERR_SUCCESS;
  }
  Surface const* const surface = face->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Face has no surface");
  return surface->evaluateVec(uv, duv, d1, xyz, d2 ? &d2uv.u : nullptr, d2) ? ERR_FAILURE : ERR_SUCCESS;
}

// Side 0 is used if it has a face, otherwise side 1. Where its loop runs against the edge, t =
// 0.25 is evaluated at 0.75 and d1 is negated. d2 stays as it is, because reversing the parameter
// changes its sign twice.
Err Edge::evalxyz(double t, double* xyz, double* d1, double* d2) const {
  int const side = m_face[0] ? 0 : 1;
  if (!m_face[side]) return A_FAIL(ERR_FAILURE, 5, "Edge has no faces");
  bool const forward = runsWithLoop(side);
  if (evalxyz(forward ? t : 1 - t, getFace(side), xyz, d1, d2)) return ERR_FAILURE;
  if (d1 && !forward) vecScale(d1, -1, d1);
  return ERR_SUCCESS;
}

namespace {

// The stored points at the ends are accurate; between them the edge's point is brought to where the surfaces meet.
Err findAccuratePnt(Edge const& edge, double t, EdgePnt* pnt) {
  if (std::abs(t) < DOUBLE_EPS) {
    *pnt = edge.m_first;
    return ERR_SUCCESS;
  }
  if (t > 0.999999999 && t < 1.000000001) {
    if (edge.numPnts() < 2) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Too few EdgePnts.");
    *pnt = edge.m_last;
    return ERR_SUCCESS;
  }
  return evalRefinedEdgePoint(&edge, t, pnt, /*refinementCurve=*/nullptr, /*refineParam=*/true) ? ERR_FAILURE
                                                                                                : ERR_SUCCESS;
}

// The unit tangent of the stored run.
Err evalPlainDir(Edge const& edge, double t, double* dir) {
  XYZ pnt, d1;
  if (static_cast<GEdge const&>(edge).evalxyz(t, pnt, d1, /*d2=*/nullptr)) return ERR_FAILURE;
  return vecUnit(d1, dir);
}

}

// Success doesn't mean that the tangent was refined; callers who care must look at the refined
// flag. The direction has unit length and follows the edge, whichever side is used.
Err Edge::evalRefinedDir(double t, EdgePnt const* pnt, int side, double* dir, EdgePntVec* vec, bool* refined) const {
  if (refined) *refined = false;
  if (dir) vecZero(dir);
  if (!dir || side < -1 || side > 1) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Edge::evalRefinedDir.");
  }
  // With exactly one face there is no second surface to refine against.
  if (!m_face[0] != !m_face[1]) return evalPlainDir(*this, t, dir);

  EdgePnt accurate;
  if (!pnt) {
    Err const err = findAccuratePnt(*this, t, &accurate);
    // findAccuratePnt gives this code only for an edge with too few points, for which the stored
    // run is no help either. Its other failures lead to the plain tangent.
    if (err == ERR_BAD_ARGUMENTS) return err;
    if (err) return evalPlainDir(*this, t, dir);
    pnt = &accurate;
  }
  EdgePntVec pntVec;
  if (evalRefinedUVDirs(t, *pnt, &pntVec, /*keepChordDir=*/true)) return evalPlainDir(*this, t, dir);
  // This is filled before the tangent is known, so it can be set even if the plain tangent is
  // returned in the end.
  if (vec) *vec = pntVec;

  Surface const* const surfaces[2] = {m_face[0] ? getFace(0)->getSurface() : nullptr,
                                      m_face[1] ? getFace(1)->getSurface() : nullptr};
  if (!surfaces[0] || !surfaces[1]) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in Edge::evalRefinedDir.");
  // Both surfaces contain the edge, so either can give the tangent; the simpler one is preferred
  // and side 0 is the default.
  if (side == -1 && chooseSimplerSurface(surfaces[0], surfaces[1], &side)) side = 0;
  XYZ tangent;
  if (surfaces[side]->evaluateVec(pntVec.m_pnt[side], pntVec.m_dir[side], tangent)) return evalPlainDir(*this, t, dir);
  if (vecUnit(tangent, dir)) {
    A_WARN(5, "Zero refined edge direction?");
    return evalPlainDir(*this, t, dir);
  }
  if (refined) *refined = true;
  return ERR_SUCCESS;
}

// Points that already agree are left alone and need no direction. Otherwise one of the UV
// directions is required, and duv0 is taken if both are given.
Err Edge::evalRefinedEdgePointForGraphics(double* uv0, double* uv1, double* duv0, double* duv1) const {
  if (!m_face[0] || !m_face[1]) return ERR_BAD_ARGUMENTS;
  Surface const *const surface0 = getFace(0)->getSurface(), *const surface1 = getFace(1)->getSurface();
  if (!surface0 || !surface1) return ERR_BAD_ARGUMENTS;
  XYZ pnt0, pnt1, normal0, normal1;
  surface0->evaluate(uv0, pnt0, /*D1=*/nullptr, /*D2=*/nullptr, normal0);
  surface1->evaluate(uv1, pnt1, /*D1=*/nullptr, /*D2=*/nullptr, normal1);
  if (almostEqual(pnt0.x, pnt1.x) && almostEqual(pnt0.y, pnt1.y) && almostEqual(pnt0.z, pnt1.z)) return ERR_SUCCESS;

  if (!duv0 && !duv1) return ERR_BAD_ARGUMENTS;
  XYZ tangent;
  if (Err const err = duv0 ? surface0->evaluateVec(uv0, duv0, tangent) : surface1->evaluateVec(uv1, duv1, tangent)) {
    return err;
  }
  // Unit length keeps the size of the UV direction out of the volume test below.
  if (Err const err = tangent.unit()) return err;
  // Where the faces nearly touch, no place along the edge is better than another.
  if (std::abs(vecVolume(normal0, normal1, tangent)) < TENTH_DEGREE) return ERR_PARALLEL;

  // Two surfaces alone fix a curve, not a point. The plane through pnt0 across the edge adds the
  // third condition, which keeps the result from sliding along the edge.
  Plane const across(tangent, pnt0);
  UV uvAcross;
  return intersectThreeSurfsLoc(surface0, surface1, &across, uv0, uv1, uvAcross);
}
