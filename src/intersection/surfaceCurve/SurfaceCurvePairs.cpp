/*
 * Judges pairs of hits by distance: first in space, then along the curve and across the surface,
 * where the derivative turns a difference of parameters into a length. Points that coincide in
 * space but lie apart in parameters stay distinct. The tangency test leaves points closer than the
 * vertex tolerance to the duplicate test; for those a little further apart it projects their
 * midpoint onto the curve and the surface. Results come through pointers, which are reset before
 * the input is checked.
 */
#include "intersection/surfaceCurve/SurfaceCurvePairs.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

// Speed times parameter difference approximates the way between: a derivative of length 10 and a
// difference of 0.002 give 0.02. Where the derivative vanishes, as in u at the pole of a sphere,
// even a large difference counts as no distance.
bool isFar(double const* deriv, double difference, double eps) {
  return std::abs(difference) > DOUBLE_EPS && vecLength(deriv) * std::abs(difference) > eps;
}

Err areApartOnCurve(GCurve const& curve, double a, double b, double eps, bool* areApart) {
  double period, deriv[3];
  if (curve.isParamCyclic(&period)) {
    if (!(period > DOUBLE_EPS)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid period.");
    // Comes before the midpoint and the difference are taken, since parameters whole periods apart
    // mean the same place.
    b = putInRange(b, a, period);
  }
  curve.evaluate(false, (a + b) / 2, nullptr, deriv);
  *areApart = isFar(deriv, b - a, eps);
  return ERR_SUCCESS;
}

Err areApartOnSurface(Surface const& surface, double const* a, double const* b, double eps, bool* areApart) {
  double other[2] = {b[0], b[1]}, period, derivs[2][3];
  for (int k = 0; k < 2; ++k) {
    if (!surface.isParamCyclic(k, &period)) continue;
    if (!(period > DOUBLE_EPS)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid period.");
    other[k] = putInRange(other[k], a[k], period);
  }
  double const middle[2] = {(a[0] + other[0]) / 2, (a[1] + other[1]) / 2};
  surface.evaluate(middle, nullptr, derivs);
  *areApart = isFar(derivs[0], other[0] - a[0], eps) || isFar(derivs[1], other[1] - a[1], eps);
  return ERR_SUCCESS;
}

}

Err curveSurfIntersectionPointsAreDuplicates(GCurve const* curve, Surface const* surface, Arr<double[3]> const* points,
                                             Arr<double> const* params, Arr<double[2]> const* uvs, bool normalized,
                                             int i, int j, TessEpsCntrl const& tols, int* status) {
  if (status) *status = 0;
  if (!curve || !surface || !points || i < 0 || j < 0 || i == j || !status)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for curveSurfIntersectionPointsAreDuplicates.");
  double const eps = tols.getVertexEps();
  if (!(eps > DOUBLE_EPS)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid vertex tolerance.");
  if (vecDist((*points)[i], (*points)[j]) >= eps) return ERR_SUCCESS;

  bool areApart = false;
  // Without params and uvs nothing can tell two close points apart, and the status becomes 2.
  if (params) {
    auto const getRaw = [&](int k) { return normalized ? curve->rawParam((*params)[k]) : (*params)[k]; };
    if (Err const err = areApartOnCurve(*curve, getRaw(i), getRaw(j), eps, &areApart)) return err;
  }
  if (uvs && !areApart)
    if (Err const err = areApartOnSurface(*surface, (*uvs)[i], (*uvs)[j], eps, &areApart)) return err;
  *status = areApart ? 1 : 2;
  return ERR_SUCCESS;
}

Err curveSurfIntersectionIsANearTangency(GCurve const* curve, Surface const* surface, Arr<double[3]> const* points,
                                         Arr<double> const* params, Arr<double[2]> const* uvs, bool normalized, int i0,
                                         int i1, TessEpsCntrl const& tols, bool* isNearTangency, double* mergedPoint,
                                         double* mergedParam, double* mergedUV) {
  if (isNearTangency) *isNearTangency = false;
  if (mergedPoint) vecZero(mergedPoint);
  if (mergedParam) *mergedParam = 0;
  if (mergedUV) mergedUV[0] = mergedUV[1] = 0;
  if (!curve || !surface || !points || i0 < 0 || i1 != i0 + 1 || !isNearTangency)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for curveSurfIntersectionIsANearTangency.");
  double const eps = tols.getVertexEps();
  if (eps >= 1) return ERR_SUCCESS;  // the reach would be less than the tolerance
  if (!(eps > DOUBLE_EPS)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid vertex tolerance.");

  double const dist = vecDist((*points)[i0], (*points)[i1]);
  // The chord that a shallow dip cuts from a curved surface grows with the root of its depth,
  // hence this reach: 0.01 for a tolerance of 0.0001.
  if (dist > std::sqrt(eps)) return ERR_SUCCESS;
  // The limit matches that of the duplicate test, so status 0 cannot come back: 1 means two
  // distinct hits, 2 is an error of the caller.
  if (dist < eps) {
    int status;
    if (curveSurfIntersectionPointsAreDuplicates(curve, surface, points, params, uvs, normalized, i0, i1, tols,
                                                 &status))
      return ERR_FAILURE;
    if (status == 1) return ERR_SUCCESS;
    return A_FAIL(ERR_FAILURE, 5, "curveSurfIntersectionIsANearTangency called with duplicate intersection points.");
  }

  XYZ const middle = (XYZ((*points)[i0]) + XYZ((*points)[i1])) * 0.5;
  double param, uv[2], fromCurve, fromSurface;
  if (curve->projectPoint(middle, nullptr, &param, normalized, &fromCurve) ||
      surface->projectPntToSurfwGuess(middle, uv, &fromSurface, nullptr)) {
    A_WARN(5, "projectPntToSurfwGuess or projectPoint failed in curveSurfIntersectionIsANearTangency.");
    return ERR_SUCCESS;
  }
  // The merged point is the midpoint itself, not a projection of it, so it has to lie within the
  // tolerance of both. A NaN distance fails here too.
  if (!(fromCurve < eps && fromSurface < eps)) return ERR_SUCCESS;
  *isNearTangency = true;
  if (mergedPoint) std::copy_n(&middle.x, 3, mergedPoint);
  if (mergedParam) *mergedParam = param;
  if (mergedUV) std::copy_n(uv, 2, mergedUV);
  return ERR_SUCCESS;
}
