#include "solids/sweeps/ValidateMiterCurve.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "CreateSweptSolid";

Err validateMiterCurve(GCurve const* c1, GCurve const* c2, GCurve const* miterCurve, bool* valid) {
  constexpr int NUM_SAMPLES = 100;
  if (valid) *valid = true;
  if (!c1 || !c2 || !miterCurve || !valid || !c1->isBound() || !c2->isBound() || !miterCurve->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for validateMiterCurve.");
  for (int i = 0; i < NUM_SAMPLES && *valid; ++i) {
    XYZ pnt;
    miterCurve->evaluate(/*normalized=*/true, i / (NUM_SAMPLES - 1.0), pnt);
    if (validateMiterPoint(c1, c2, pnt, valid))
      A_WARN(5, "validateMiterPoint failed in validateMiterCurve; result may be incorrect.");
  }
  return ERR_SUCCESS;
}

Err validateMiterPoint(GCurve const* c1, GCurve const* c2, double const* pnt, bool* valid) {
  if (valid) *valid = true;
  if (!c1 || !c2 || !pnt || !valid || !c1->isBound() || !c2->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for validateMiterPoint.");
  GCurve const* const curves[2] = {c1, c2};
  XYZ feet[2];
  double params[2], dists[2];
  for (int i = 0; i < 2; ++i)
    if (curves[i]->projectPoint(pnt, feet[i], &params[i], /*normalized=*/false, &dists[i]))
      return A_FAIL(ERR_FAILURE, 5, "projectPoint failed in validateMiterPoint.");
  if (std::abs(dists[0] - dists[1]) > DOUBLE_EPS) *valid = false;
  if (dists[1] <= DOUBLE_EPS) return ERR_SUCCESS;
  for (int i = 0; i < 2; ++i) {
    XYZ toPnt = XYZ(pnt) - feet[i], tangent;
    if (toPnt.unit()) return A_FAIL(ERR_SUCCESS, 5, "Inconsistency in validateMiterPoint.");
    curves[i]->evaluate(/*normalized=*/false, params[i], nullptr, nullptr, nullptr, tangent);
    if (!vecsAreOrthogonal(toPnt, tangent)) *valid = false;
  }
  return ERR_SUCCESS;
}
