// Surfaces with curves of any kind but lines.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "intersection/surfaceCurve/SurfaceCurveContacts.h"
#include "intersection/surfaceCurve/SurfaceCurveHits.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "intersection/surfaceSurface/SurfaceGap.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

// How far a curve goes on where its bounds don't count: once around, or over its natural range.
Err findExtendedRange(GCurve const& curve, double* range) {
  double period = 0;
  if (curve.isParamCyclic(&period)) {
    if (curve.getGeomParamRange(range)) return ERR_FAILURE;
    double const middle = (range[0] + range[1]) / 2;
    range[0] = middle - period / 2;
    range[1] = middle + period / 2;
    return ERR_SUCCESS;
  }
  if (curve.getNaturalRange(range)) return ERR_SUCCESS;
  if (!curve.isBound()) return A_FAIL(ERR_FAILURE, 5, "No natural bounds for non-linear curve.");
  curve.getEndParams(range);
  return ERR_SUCCESS;
}

// A closed curve is best followed from a place off the surface, or a contact at its seam would count twice.
void moveSeamOffSurface(Surface const& surface, GCurve const& curve, double* range) {
  double period = 0;
  if (!curve.isParamCyclic(&period) || range[1] - range[0] < period - DOUBLE_EPS) return;
  constexpr double STEP = 0.3;  // of a turn; it leads to ten places
  SurfaceGap const gauge(surface);
  SurfaceGap::Gap gap;
  for (int i = 0; i < 10; ++i) {
    double const start = range[0] + i * STEP * period;
    XYZ pnt;
    curve.evaluate(false, start, pnt);
    if (gauge.measure(pnt, &gap) || std::abs(gap.size) <= TessEpsCntrl().getVertexEps()) continue;
    range[0] = start;
    range[1] = start + period;
    return;
  }
}

}

CompareSetResult intersectSurfWithCurveGeneric(Surface const* surface, GCurve const* curve, bool bounded,
                                               bool normalized, Arr<double[2]>* uvs, Arr<double>* params,
                                               Arr<double[3]>* pnts, Err* err) {
  Err ownErr;
  if (!err) err = &ownErr;
  *err = ERR_BAD_ARGUMENTS;
  if (!surface || !curve || ((bounded || normalized) && !curve->isBound()))
    return A_FAIL(CSR_FAILURE, 8, "Invalid input for intSurfWithComplexCurve.");
  SurfaceCurveHits hits(*surface, *curve, bounded, normalized, uvs, params, pnts);
  *err = ERR_FAILURE;
  XYZ deriv;
  curve->evaluate(true, 0.5, nullptr, deriv);
  if (vecIsNull(deriv)) A_WARN(5, "Singular curve.");
  double range[2], bounds[2] = {0, 0};
  curve->getEndParams(bounds);
  if (bounded)
    std::copy_n(bounds, 2, range);
  else if (findExtendedRange(*curve, range))
    return CSR_FAILURE;
  double const middle = (range[0] + range[1]) / 2;
  moveSeamOffSurface(*surface, *curve, range);
  Arr<SurfaceCurveContact> contacts;
  CompareSetResult result = findSurfaceCurveContacts(*surface, *curve, range, &contacts);
  // Beyond its bounds the curve may leave a surface that it lies on.
  if (result == CSR_OVERLAP && !bounded && curve->isBound())
    result = findSurfaceCurveContacts(*surface, *curve, bounds, &contacts) == CSR_WHOLE_A ? CSR_WHOLE_A : result;
  if (result == CSR_FAILURE) return result;
  if (result == CSR_OVERLAP) {
    *err = ERR_ON_BOUNDARY;
    return CSR_FAILURE;
  }
  *err = ERR_SUCCESS;
  // In the order in which the curve is run through, from half a turn before its middle where it goes all around.
  double period;
  if (curve->isParamCyclic(&period))
    for (SurfaceCurveContact& contact : contacts) contact.param = putInRange(contact.param, middle, period);
  std::sort(contacts.begin(), contacts.end(), [](auto const& a, auto const& b) { return a.param < b.param; });
  for (SurfaceCurveContact& contact : contacts) {
    curve->adjustParamForPeriodicities(&contact.param);
    hits.add(contact.param, contact.pnt, contact.uv);
  }
  return result;
}
