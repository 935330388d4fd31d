// Isolines as curves in space, fitted where a kind has no exact ones.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/Surface.h"
#include "surfaces/parameters/IsolineApproximator.h"
#include "surfaces/parameters/IsolineCurve.h"

static char const A_SOURCE[] = "Surface";

Err Surface::isIsoparametricCurveLinear(int fixedIndex, double, bool* linear) const {
  if (fixedIndex < 0 || fixedIndex > 1 || !linear)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Surface::isIsoparametricCurveLinear.");
  *linear = false;
  return ERR_SUCCESS;
}

Err Surface::getNumTessPntsForIsoline(TessellationTols const& tols, int fixedIndex, double value, double const* range,
                                      int* count) const {
  if (count) *count = 0;
  if (!range || !count) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getNumTessPntsForIsoline.");
  double const ascending[2] = {std::min(range[0], range[1]), std::max(range[0], range[1])};
  IsolineCurve const isoline(this, fixedIndex, value, ascending);
  if (!isoline.isValid()) return A_FAIL(ERR_FAILURE, 5, "Cannot construct an IsolineCurve.");
  return isoline.getNumTessPnts(tols, count, ascending, false) ? ERR_FAILURE : ERR_SUCCESS;
}

Err Surface::createIsoparametricCurve(int varyingIndex, double start, double end, double value, Owner<GCurve>* out,
                                      bool exactOnly, TrfParam* origToFlipped, bool* exact) const {
  if (out) out->reset();
  if (origToFlipped) origToFlipped->setToZero();
  if (exact) *exact = false;
  if (varyingIndex < 0 || varyingIndex > 1 || !out || exactOnly)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Surface::createIsoparametricCurve.");
  if (almostEqual(start, end)) return A_FAIL(ERR_SINGULAR, 5, "Degenerate isoparametric curve requested.");
  IsolineApproximator approximator(this, varyingIndex, start, end, value);
  approximator.computeInitialParams();
  Owner<GHermiteSpline> spline(new GHermiteSpline(-1));
  if (Err const err = spline->approximateFcn(approximator)) return err == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
  if (spline->isDegenerate(TessEpsCntrl().getVertexEps())) return ERR_SINGULAR;
  if (Err const err = orientIsoline(*spline, start, end, origToFlipped)) return err;
  *out = std::move(spline);
  return ERR_SUCCESS;
}

Err Surface::getIsoparametricCurveLength(double start, double end, bool varyingIndex, double& length, bool& exact,
                                         double value) const {
  length = 0;
  exact = false;
  Owner<GCurve> curve;
  Err const err = createIsoparametricCurve(varyingIndex, start, end, value, &curve, false);
  if (err == ERR_SINGULAR) return ERR_SUCCESS;
  if (err || !curve) return ERR_FAILURE;
  length = curve->exactLengthSlowlyComputed();
  return ERR_SUCCESS;
}
