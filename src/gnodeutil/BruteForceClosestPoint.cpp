/*
 * Both searches evaluate evenly spaced parameters, measure the distance of each place from the
 * given point and keep the smallest. They share no state, and stop early once a place lies within
 * DOUBLE_EPS of the point.
 */
#include "gnodeutil/BruteForceClosestPoint.h"

#include "basalt/Geometry.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "MockUtils";

Err bruteForceFindClosestPointOnCurve(GCurve const* curve, double const* pnt, int nSamples, double& param,
                                      double& dist) {
  constexpr int MAX_SAMPLES = 10000;
  if (!curve || !pnt || nSamples < 2 || nSamples > MAX_SAMPLES)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  dist = UNSET_DOUBLE;
  param = 0;
  double const start = curve->getEndParam(0), end = curve->getEndParam(1);
  double const step = (end - start) / (nSamples - 1);
  double t = end;
  for (int k = nSamples - 1; k >= 0; --k, t -= step) {
    // Repeated subtraction of the step gathers rounding errors, so the last place is set to start
    // itself.
    if (k == 0) t = start;
    XYZ place;
    curve->evaluate(/*normalized=*/false, t, place);
    double const placeDist = vecDist(place, pnt);
    // Negated so that a distance that is NaN is skipped too.
    if (!(placeDist < dist)) continue;
    dist = placeDist;
    param = t;
    if (dist < DOUBLE_EPS) break;
  }
  return ERR_SUCCESS;
}

Err bruteForceFindClosestPointOnSurface(Surface const* surf, double const* pnt, double const* uvCenter,
                                        double const* uvHalfSize, int nSamples, double& dist, double* uvOut) {
  if (!surf || !pnt || !uvCenter || !uvHalfSize || !uvOut || nSamples < 3)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  UV const center = uvCenter, halfSize = uvHalfSize;  // the output may be one of them
  // 3 samples and a half size of 1 give a step of 1: places at -1, 0 and 1 from the centre.
  UV const step(2 * halfSize.u / (nSamples - 1), 2 * halfSize.v / (nSamples - 1));
  // Stays the answer, with dist at UNSET_DOUBLE, when no place gives a usable distance.
  UV nearest = center;
  dist = UNSET_DOUBLE;
  UV uv = center - halfSize;
  // The break below leaves only the inner loop, so the outer one tests the distance again.
  for (int i = 0; i < nSamples && !(dist < DOUBLE_EPS); ++i, uv.u += step.u) {
    uv.v = center.v - halfSize.v;
    for (int j = 0; j < nSamples; ++j, uv.v += step.v) {
      XYZ place;
      surf->evaluate(uv, place);
      double const placeDist = vecDist(place, pnt);
      if (!(placeDist < dist)) continue;
      nearest = uv;
      dist = placeDist;
      if (dist < DOUBLE_EPS) break;
    }
  }
  uvOut[0] = nearest.u;
  uvOut[1] = nearest.v;
  return ERR_SUCCESS;
}
