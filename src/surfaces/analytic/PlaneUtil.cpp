#include "surfaces/analytic/PlaneUtil.h"

#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/distance/ClosestPoints.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "PlaneUtil";

Err computeBestFitPlane(Arr<double[3]> const& pnts, Plane* plane, bool orient) {
  if (!plane) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for computeBestFitPlane.");
  double centroid[3], axes[3][3];  // the last has the least spread
  if (computeEigenMatrixForLeastSquaresFit(ConstVecAccessorFromArray<XYZ>(pnts), 0, pnts.size() - 1, 2, false, centroid,
                                           axes))
    return ERR_FAILURE;
  double const volume = vecVolume(axes[0], axes[1], axes[2]);
  if (std::abs(volume) <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Basis vectors are not independent!");
  if (orient && volume < 0) vecScale(axes[2], -1, axes[2]);
  plane->setArbitraryPlane(axes[2], centroid);
  return ERR_SUCCESS;
}

Err computeBestIntersection(Plane const& plane, GCurve const* curve, bool perpendicularOnly, bool bounded,
                            XYZ const* refPnt, double* dist, bool normalized, double* param) {
  Arr<double> params;
  Err err = ERR_SUCCESS;
  if (intersectSurfWithCurve(&plane, curve, bounded, normalized, nullptr, &params, nullptr, &err) != CSR_POINTS || err)
    return ERR_FAILURE;
  XYZ const reference = refPnt ? *refPnt : plane.getOrigin(), normal = plane.getNorm();
  double best = UNSET_DOUBLE, bestParam = 0;
  for (double const t : params) {
    double pnt[3], deriv[3];
    curve->evaluate(normalized, t, pnt, deriv);
    if (perpendicularOnly && !vecsAreParallelApprox(deriv, normal)) continue;
    double const distSqr = vecDistSqr(pnt, reference);
    if (!(distSqr + DOUBLE_EPS <= best)) continue;
    best = distSqr;
    bestParam = t;
  }
  if (best >= UNSET_DOUBLE) return ERR_FAILURE;
  if (param) *param = bestParam;
  if (dist) *dist = guardedSqrt(best);
  return ERR_SUCCESS;
}

Err computePlaneThruLineAndPerpToCurve(GLine const* line, GCurve const* curve, double* param, Owner<Plane>* plane) {
  if (!line || !curve || !line->isBound() || !curve->isBound()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input");
  Arr<double> params, distances;
  if (closestPointsOnCurves(line, curve, /*withinBounds1=*/false, /*withinBounds2=*/true, /*normalized1=*/false,
                            /*normalized2=*/false, nullptr, &params, nullptr, nullptr, &distances,
                            /*keepAllMinima=*/true))
    return ERR_FAILURE;

  double const eps = TessEpsCntrl().getVertexEps();
  double ends[2][3];
  line->getEnds(ends[0], ends[1]);
  int best = -1;
  XYZ bestPnt, bestDir;
  for (int i = 0; i < params.size(); ++i) {
    XYZ pnt, deriv;
    curve->evaluate(false, params[i], pnt, deriv);
    if (vecIsNull(deriv)) {
      A_WARN(5, "Singular point of a curve encountered");
      continue;
    }
    if (planePntDist(ends[0], pnt, deriv) > eps || planePntDist(ends[1], pnt, deriv) > eps) continue;
    if (best >= 0 && distances[i] >= distances[best]) continue;
    best = i;
    bestPnt = pnt;
    bestDir = deriv;
  }
  if (best < 0) return ERR_NONE_FOUND;
  if (param) *param = params[best];
  if (plane) plane->reset(new Plane(bestDir, bestPnt));
  return ERR_SUCCESS;
}

double distPointToPlane(double const* pnt, Plane const& plane) {
  return planePntDist(pnt, plane.getOrigin(), plane.getNorm());
}

Err getPlaneFromTrf(Trf const* trf, Plane* plane) {
  if (!trf || !plane) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "NULL input to getPlaneFromTrf()");
  bool mirrors = false;
  double scale = 1;
  if (!trf->isConformal(&mirrors, &scale)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Not a conformal Trf");
  if (std::abs(scale - 1) > DOUBLE_EPS) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid Trf scale");
  double axes[3][3];
  for (int i = 0; i < 3; ++i) trf->transformVector(vecGetBasis(i), axes[i]);
  plane->setVecs(axes[0], axes[1], axes[2], trf->t);
  return plane->getOrientFlag() == mirrors ? A_FAIL(ERR_FAILURE, 8, "Could not retain the handedness") : ERR_SUCCESS;
}

Err getTrfFromPlane(Plane const* plane, Trf* trf) {
  if (!plane || !trf) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "NULL input to getTrfFromPlane()");
  XYZ const x = plane->getXDir(), y = plane->getYDir();
  if (!x.isUnit() || !y.isUnit()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Plane does not contain unit vectors");
  if (!vecsAreOrthogonal(x, y)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Vectors are not orthogonal");
  *trf = Trf(x, y, plane->getNorm(), plane->getOrigin());
  bool mirrors = false;
  double scale = 1;
  if (!trf->isConformal(&mirrors, &scale)) return A_FAIL(ERR_FAILURE, 8, "Not a conformal Trf");
  if (std::abs(scale - 1) > DOUBLE_EPS) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid Trf scale");
  return plane->getOrientFlag() == mirrors ? A_FAIL(ERR_FAILURE, 8, "Could not retain the handedness") : ERR_SUCCESS;
}

bool planeIntersectsBox(Plane const& plane, double const (*box)[3]) {
  XYZ const origin = plane.getOrigin(), normal = plane.getNorm();
  // Each diagonal starts at one corner of the bottom.
  for (int corner = 0; corner < 4; ++corner) {
    int const x = corner == 1 || corner == 2, y = corner >= 2;
    double const from[3] = {box[x][0], box[y][1], box[0][2]}, to[3] = {box[1 - x][0], box[1 - y][1], box[1][2]};
    if (!pntsOnSameSideOfPlane(from, to, origin, normal)) return true;
  }
  return false;
}
