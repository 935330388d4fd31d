// The tangent of a curve's projection onto a surface.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/IsNearlyNull.h"
#include "intersection/projection/CurveOnSurfaceProjection.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "SurfaceUtilInternal";

namespace {

// 0 at the curve's start, 1 at its end, else -1.
int findCurveEnd(GCurve const& curve, double t) {
  int end = -1;
  curve.isParamWithin(t, &end);
  return end;
}

struct CurvePnt {
  double pnt[3], d1[3], d2[3], tangent[3];

  CurvePnt(GCurve const& curve, double t) { curve.evaluate(false, t, pnt, d1, d2, tangent); }
  void reverse() {
    vecScale(d1, -1, d1);
    vecScale(tangent, -1, tangent);
  }
};

// At a singular point the surface moves along one line only.
Err findDerivAtSingularPnt(Surface const& surface, double const* uv, double const* curveD1, double* uvDeriv) {
  double D1[2][3];
  surface.evaluate(uv, nullptr, D1);
  double const lengths[2] = {vecLength(D1[0]), vecLength(D1[1])};
  if (lengths[0] < DOUBLE_EPS && lengths[1] < DOUBLE_EPS)
    return A_FAIL(ERR_SINGULAR, 5, "Both derivatives vanish or neither does but they're linearly dependent.");
  int const moving = lengths[0] < DOUBLE_EPS ? 1 : 0;
  uvDeriv[1 - moving] = 0;
  uvDeriv[moving] = vecDot(curveD1, D1[moving]) / (lengths[moving] * lengths[moving]);
  return ERR_SUCCESS;
}

// The foot of a point at the distance d stays under it as both move: (Su + d Nu) u' + (Sv + d Nv) v' is the part of the
// point's speed in the tangent plane.
Err findDerivOfFoot(Surface const& surface, double const* uv, double const* pnt, double const* speedComponents,
                    double* uvDeriv) {
  double foot[3], D1[2][3], D2[2][2][3], normal[3], speed[3], toPnt[3], aside[3], normalDerivs[2][3];
  surface.evaluate(uv, foot, D1, D2, normal);
  vecLinCom(speedComponents[0], D1[0], speedComponents[1], D1[1], speed);
  vecSub(pnt, foot, toPnt);
  vecDecompose(toPnt, normal, nullptr, aside);
  if (!vecsAreParallel(toPnt, normal) && vecLength(aside) > TessEpsCntrl().getVertexEps())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "The surface normal evaluated at uv doesn't point toward the input point.");
  bool degenerate = false;
  Err const err = computeSurfaceNormalDerivatives(D1, D2, normal, normalDerivs, &degenerate);
  if (err && err != ERR_SINGULAR) return err;
  if (degenerate) A_WARN(5, "Inconsistent state in projectCrvDerivToSurfAtCrvPnt.");

  double const dist = vecDot(toPnt, normal);
  Matrix system(2, 2);
  Arr<double> rhs(2), solution;
  for (int j = 0; j < 2; ++j) {
    double parallelD1[3];  // of the surface at the distance of the point
    vecLinCom(1, D1[j], dist, normalDerivs[j], parallelD1);
    for (int i = 0; i < 2; ++i) system[i][j] = vecDot(parallelD1, D1[i]);
    rhs[j] = vecDot(speed, D1[j]);
  }
  bool isSingular = false;
  if (Err const solveErr = solveOrLsq(system, rhs, &solution, &isSingular)) return solveErr;
  if (isSingular) A_WARN(5, "solveOrLsq found the matrix is singular.");
  std::copy(solution.begin(), solution.end(), uvDeriv);
  return ERR_SUCCESS;
}

}

Err projectCrvDerivToSurfAtCrvPnt(Surface const* surface, double const* uv, GCurve const* curve, double t,
                                  double* adjustedUV, double* uvDeriv) {
  if (uvDeriv) uvDeriv[0] = uvDeriv[1] = 0;
  if (!surface || !uv || !curve || !adjustedUV)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for projectCrvDerivToSurfAtCrvPnt.");
  std::copy(uv, uv + 2, adjustedUV);
  CurvePnt const at(*curve, t);
  double onSurface[3], D1[2][3], components[2];
  surface->evaluate(uv, onSurface, D1);
  Err const err = findVecComponents2(at.d1, D1[0], D1[1], components);
  if (err && err != ERR_SINGULAR) return err;
  // Without a pole the surface has a corner there whose sides go on in one line: no parameter is free.
  bool const isPole = vecIsNull(D1[0]) || vecIsNull(D1[1]);
  if (err == ERR_SINGULAR && isPole) {
    int const end = findCurveEnd(*curve, t);
    if (end < 0)
      return A_FAIL(ERR_FAILURE, 5,
                    "Projecting an interior point of the curve onto a singular point of a surface, not expected!");
    double intoCurve[3];
    vecScale(at.d1, end == 1 ? -1 : 1, intoCurve);
    if (adjustSurfSingularCrvProjectionUV(surface, D1[0], D1[1], uv, at.pnt, intoCurve, at.d2, adjustedUV))
      return A_FAIL(ERR_SINGULAR, 5, "Adjustment to the singular uv failed.");
  }
  if (err == ERR_SINGULAR) return uvDeriv ? findDerivAtSingularPnt(*surface, adjustedUV, at.d1, uvDeriv) : ERR_SUCCESS;
  if (!uvDeriv) return ERR_SUCCESS;
  if (vecDist(onSurface, at.pnt) >= TessEpsCntrl().getVertexEps())
    return findDerivOfFoot(*surface, adjustedUV, at.pnt, components, uvDeriv);
  std::copy(components, components + 2, uvDeriv);
  return ERR_SUCCESS;
}

namespace {

Err findDirOfNormalProjection(Surface const& surface, double const* uv, GCurve const& curve, double t,
                              bool normalizeDir, double* uvDir, double* xyzDir) {
  double adjustedUV[2], uvDeriv[2], deriv[3], length = 1;
  if (projectCrvDerivToSurfAtCrvPnt(&surface, uv, &curve, t, adjustedUV, uvDeriv)) return ERR_FAILURE;
  if (surface.evaluateVec(adjustedUV, uvDeriv, deriv)) return ERR_FAILURE;
  if (normalizeDir && vecUnit(deriv, deriv, &length)) return ERR_SINGULAR;
  if (xyzDir) vecScale(deriv, 1, xyzDir);
  for (int i = 0; i < 2 && uvDir; ++i) uvDir[i] = uvDeriv[i] / length;
  return ERR_SUCCESS;
}

// The intersection of the surface with the plane that the lines of projection sweep, from a common point.
struct Branches {
  Arr<EdgePntVec> pntVecs;  // side 0 is the surface
  Arr<double[3]> dirs;

  // True when the branch leaves the surface's envelope at once.
  bool leavesEnvelope(Surface const& surface, int branch) const {
    Envelope envelope;
    if (surface.getEnvelope(&envelope)) return false;
    double const *uv = pntVecs[branch].m_pnt[0], *dir = pntVecs[branch].m_dir[0];
    for (int i = 0; i < 2; ++i)
      if ((almostEqual(uv[i], envelope[0][i]) && dir[i] < -DOUBLE_EPS) ||
          (almostEqual(uv[i], envelope[1][i]) && dir[i] > DOUBLE_EPS))
        return true;
    return false;
  }

  // At a singular point each branch has parameters of its own, here on the sheet of others.
  UV getUVNear(Surface const& surface, int branch, double const* nearUV) const {
    UV uv(pntVecs[branch].m_pnt[0]);
    for (int i = 0; i < 2; ++i) {
      double period = 0;
      if (surface.isParamCyclic(i, &period)) uv[i] = putInRange(uv[i], nearUV[i], period);
    }
    return uv;
  }

  // The branch that goes with the curve; -1 when nothing tells. across: the curve's direction across that of projection.
  // At an apex two may go with it: then that with the nearest parameters is meant.
  int choose(Surface const& surface, double const* nearUV, double const* across, double const* projDir,
             double const* toSurface) const {
    if (dirs.size() == 1) return 0;
    double const cosine = vecDot(across, dirs[0]);
    if (cosine > DOUBLE_EPS && vecDot(across, dirs[1]) > DOUBLE_EPS) {
      auto const getDist = [&](int branch) { return vecDist2d(getUVNear(surface, branch, nearUV), nearUV); };
      return getDist(1) < getDist(0) - DOUBLE_EPS ? 1 : 0;
    }
    if (std::abs(cosine) > DOUBLE_EPS) return cosine > 0 ? 0 : 1;

    // Both run along the lines of projection.
    bool const leaves[2] = {leavesEnvelope(surface, 0), leavesEnvelope(surface, 1)};
    if (leaves[0] != leaves[1]) return leaves[0] ? 1 : 0;
    double side[3];
    vecScale(projDir, -1, side);
    if (!vecIsNull(toSurface)) {
      double const along = vecDot(toSurface, projDir);
      if (std::abs(along) < DOUBLE_EPS) return -1;
      vecScale(toSurface, along > 0 ? 1 : -1, side);
    }
    double const ahead[2] = {vecDot(side, dirs[0]), vecDot(side, dirs[1])};
    for (int i = 0; i < 2; ++i)
      if (ahead[i] < -DOUBLE_EPS && ahead[1 - i] > DOUBLE_EPS) return i;
    return -1;
  }
};

// Where the image of a curve goes from a point.
struct ParallelImage {
  CurvePnt at;
  bool isReversed = false;  // the curve arrives at a singular point: everything is seen backwards
  double across[3] = {};
  Branches const* branches = nullptr;
  int branch = -1;
};

// uv may be any of the parameters that a singular point has. nearUV: a place near the image.
Err findParallelImage(Surface const& surface, double const* uv, double const* nearUV, GCurve const& curve, double t,
                      double const* projDir, TessEpsCntrl const& tols, ParallelImage* image) {
  CurvePnt& at = image->at;
  double* const across = image->across;
  image->isReversed = surface.isSingularPoint(uv) && findCurveEnd(curve, t) != 0;
  if (image->isReversed) {
    if (findCurveEnd(curve, t) != 1)
      return A_FAIL(ERR_FAILURE, 5, "Projecting an interior curve point onto a singular point of surface.");
    at.reverse();
  }
  double normal[3], onSurface[3], onPlane[2], dist = 0;
  vecDecompose(at.tangent, projDir, nullptr, across);
  if (isNearlyNull(across)) vecDecompose(at.d2, projDir, nullptr, across);
  if (isNearlyNull(across))
    return A_FAIL(ERR_SINGULAR, 5, "Singular projection: curve moves along projection direction to 2nd order.");
  vecCross(projDir, across, normal);
  if (Err const err = vecUnit(normal)) return err;
  Plane const sweptPlane(normal, at.pnt);
  surface.evaluate(uv, onSurface);
  if (sweptPlane.projectPntToSurf(onSurface, onPlane, &dist) || dist > tols.getVertexEps())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistent input for findDirOfProjectedCurve.");

  thread_local Branches branches;  // keeps its arrays: this is asked at every sample of a projection
  if (findSurfIntDirs(&surface, uv, &sweptPlane, onPlane, &branches.pntVecs, &branches.dirs)) return ERR_FAILURE;
  if (branches.dirs.size() < 1 || branches.dirs.size() > 2)
    return A_FAIL(ERR_FAILURE, 5, "Unexpected number of intersection directions.");
  double toSurface[3];
  vecSub(onSurface, at.pnt, toSurface);
  image->branches = &branches;
  image->branch = branches.choose(surface, nearUV, across, projDir, toSurface);
  return image->branch >= 0 ? ERR_SUCCESS : A_FAIL(ERR_SINGULAR, 5, "Ambiguous projection in findDirOfProjectedCurve.");
}

Err findDirOfParallelProjection(Surface const& surface, double const* uv, GCurve const& curve, double t,
                                double const* projDir, TessEpsCntrl const& tols, bool normalizeDir, double* uvDir,
                                double* xyzDir) {
  ParallelImage image{CurvePnt(curve, t)};
  if (Err const err = findParallelImage(surface, uv, uv, curve, t, projDir, tols, &image)) return err;
  double const* const dir = image.branches->dirs[image.branch];
  double const progress = vecDot(image.across, dir);
  double scale = normalizeDir || std::abs(progress) <= DOUBLE_EPS ? 1 : vecDot(image.across, image.at.d1) / progress;
  if (image.isReversed) scale = -scale;
  if (xyzDir) vecScale(dir, scale, xyzDir);
  for (int i = 0; i < 2 && uvDir; ++i) uvDir[i] = scale * image.branches->pntVecs[image.branch].m_dir[0][i];
  return ERR_SUCCESS;
}

}

Err findDirOfProjectedCurve(Surface const* surface, double const* uv, GCurve const* curve, double t,
                            double const* projDir, TessEpsCntrl const* tol, bool normalizeDir, double* uvDir,
                            double* xyzDir) {
  if (!surface || !uv || !curve || (projDir && !tol))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for findDirOfProjectedCurve.");
  return projDir ? findDirOfParallelProjection(*surface, uv, *curve, t, projDir, *tol, normalizeDir, uvDir, xyzDir)
                 : findDirOfNormalProjection(*surface, uv, *curve, t, normalizeDir, uvDir, xyzDir);
}

Err adjustParallelProjectionAtSingularPnt(Surface const& surface, GCurve const& curve, double t, double const* projDir,
                                          double const* nearUV, double* uv) {
  ParallelImage image{CurvePnt(curve, t)};
  if (Err const err = findParallelImage(surface, uv, nearUV, curve, t, projDir, TessEpsCntrl(), &image)) return err;
  UV const adjusted = image.branches->getUVNear(surface, image.branch, nearUV);
  std::copy_n(&adjusted.u, 2, uv);
  return ERR_SUCCESS;
}
