// Isolines of ruled surfaces, and what tells about them.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveComparison.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/parameters/IsolineCurve.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "RuledSurf";

bool RuledSurf::isParamCyclic(int index, double* period) const {
  if (index != 0) return false;
  double periods[2];
  for (int i = 0; i < 2; ++i) {
    GCurve const* const curve = curveAt(i);
    if (!curve) continue;
    if (!curve->isParamCyclic(&periods[i])) return false;
    double const span = curve->getEndParam(1) - curve->getEndParam(0);
    if (span < DOUBLE_EPS)
      return A_FAIL(false, 5, "Degenerate profile curve%s for ruled surface.", isPoint(0) || isPoint(1) ? "" : "(s)");
    periods[i] /= span;
  }
  if (isPoint(0) && isPoint(1)) return false;
  if (!isPoint(0) && !isPoint(1) && !almostEqual(periods[0], periods[1])) return false;
  if (period) *period = periods[isPoint(0) ? 1 : 0];
  return true;
}

bool RuledSurf::isParallelToVec(double const* vec) const {
  RuledSurfGeomType const type = getGeomType();
  if (type == RuledSurfPlane) {
    double N[3];
    findPlaneNormal(N);
    return std::abs(vecDot(vec, N)) <= DOUBLE_EPS;
  }
  if (type == RuledSurfCylinder) {
    double D1[2][3];
    evaluate(UV(0.5, 0.5), nullptr, D1);
    return vecsAreParallel(vec, D1[1]) != 0;
  }
  if (isPoint(0) || isPoint(1)) return false;
  bool areTranslates = false;
  double translation[3];
  if (curvesAreParallel(curveAt(0), curveAt(1), &areTranslates, translation, true))
    return A_FAIL(false, 5, "curvesAreParallel failed.");
  return areTranslates && (vecIsNull(translation) || vecsAreParallel(translation, vec));
}

Err RuledSurf::mayHaveConvexities(bool* may) const {
  if (!may) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for RuledSurf::mayHaveConvexities.");
  *may = false;
  return ERR_SUCCESS;
}

Err RuledSurf::mayHaveConcavities(bool flip, bool* may) const {
  if (!may) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for RuledSurf::mayHaveConcavities.");
  RuledSurfGeomType const type = getGeomType();
  *may = type != RuledSurfPlane;
  if (type != RuledSurfCylinder && type != RuledSurfCone) return ERR_SUCCESS;
  double centre[2];
  if (Err const err = getCenterOfEnvelope(centre)) return err;
  return isConcavePoint(flip, centre, may);
}

Err RuledSurf::isIsoparametricCurveLinear(int fixedIndex, double value, bool* linear) const {
  if (linear) *linear = false;
  if (fixedIndex < 0 || fixedIndex > 1 || !linear)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for RuledSurf::isIsoparametricCurveLinear.");
  *linear = fixedIndex == 0 || (isLine(0) && (isPoint(1) || isLine(1) || almostEqual(value, 0))) ||
            (isLine(1) && (isPoint(0) || almostEqual(value, 1)));
  return ERR_SUCCESS;
}

Err RuledSurf::getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const {
  if (bound) *bound = 0;
  if (fixedIndex < 0 || fixedIndex > 1 || order < 1 || !bound)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to RuledSurf::getIsoLineDerivBound.");
  if (fixedIndex == 0) {
    double ends[2][3];
    for (int i = 0; i < 2; ++i) evaluateProfile(i, value, ends[i]);
    *bound = order == 1 ? vecDist(ends[0], ends[1]) : 0;
    return ERR_SUCCESS;
  }
  double weights[2] = {1 - value, value};
  if (value < -DOUBLE_EPS || value > 1 + DOUBLE_EPS) {
    bool areTranslates = false;
    if (isExtrudedRuledSurf(&areTranslates))
      A_WARN(5, "RuledSurf::rulingsAreParallel failed; derivative bound may be larger than necessary.");
    // Only copies of one curve have the same derivatives, which then are those of every isoline.
    if (!areTranslates)
      for (double& weight : weights) weight = std::abs(weight);
  }
  for (int i = 0; i < 2; ++i) {
    GCurve const* const curve = curveAt(i);
    if (!curve) continue;
    double range[2];
    if (curve->getGeomParamRange(range))
      return A_FAIL(ERR_FAILURE, 5, "Ruled surface has an unbounded generating curve.");
    *bound += weights[i] * std::pow(range[1] - range[0], order) * curve->getDerivBound(order);
  }
  *bound = std::abs(*bound);
  return ERR_SUCCESS;
}

namespace {

// A segment whose parameter runs evenly from one surface parameter to another.
Err makeSegment(double const* startPnt, double const* endPnt, double start, double end, Owner<GCurve>* out,
                TrfParam* toSurface) {
  double const length = vecDist(startPnt, endPnt);
  if (length <= DOUBLE_EPS) return ERR_SINGULAR;
  out->reset(new GLine(startPnt, endPnt));
  toSurface->setVectors((end - start) / length, start);
  return ERR_SUCCESS;
}

}

Err RuledSurf::makeMovedProfile(int index, double const* shift, double start, double end, Owner<GCurve>* out,
                                TrfParam* toSurface) const {
  GCurve const& profile = *curveAt(index);
  double const span = profile.getEndParam(1) - profile.getEndParam(0);
  if (span <= DOUBLE_EPS) return A_FAIL(ERR_SINGULAR, 5, "Invalid curve bounds.");
  Owner<GCurve> curve = profile.copy();
  if (!curve || curve->move(shift)) return ERR_FAILURE;
  TrfParam const toU(1 / span, -profile.getEndParam(0) / span);
  TrfParam toUnflipped;
  if (Err const err = orientIsoline(*curve, profile.rawParam(start), profile.rawParam(end), &toUnflipped)) return err;
  TrfParam::concatTrfParam(toU, toUnflipped, toSurface);
  *out = std::move(curve);
  return ERR_SUCCESS;
}

Err RuledSurf::createIsoparametricCurve(int varyingIndex, double start, double end, double value, Owner<GCurve>* out,
                                        bool exactOnly, TrfParam* origToFlipped, bool* exact) const {
  if (out) out->reset();
  if (origToFlipped) origToFlipped->setToZero();
  if (exact) *exact = false;
  if (varyingIndex < 0 || varyingIndex > 1 || !out)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for RuledSurf::createIsoparametricCurve.");
  Owner<GCurve> curve;
  TrfParam toSurface;
  Err err = ERR_SUCCESS;
  auto const isStraight = [&](int i) { return isPoint(i) || isLine(i); };
  // A profile keeps its parameter, even if it is a line.
  bool const isProfile = varyingIndex == 0 && (almostEqual(value, 0) || almostEqual(value, 1));
  if (varyingIndex == 1 || (isStraight(0) && isStraight(1) && !isProfile)) {
    double ends[2][3];
    evaluate(varyingIndex == 1 ? UV(value, start) : UV(start, value), ends[0]);
    evaluate(varyingIndex == 1 ? UV(value, end) : UV(end, value), ends[1]);
    err = makeSegment(ends[0], ends[1], start, end, &curve, &toSurface);
    if (err && origToFlipped) A_WARN(5, "The isoparametric line is degenerate.");
  } else {
    err = makeExactIsoline(start, end, value, &curve, &toSurface);
  }
  if (err == ERR_SINGULAR) return err;
  if (err && exactOnly) return ERR_FAILURE;
  if (err) return Surface::createIsoparametricCurve(varyingIndex, start, end, value, out, false, origToFlipped, exact);
  if (curve->isDegenerate(TessEpsCntrl().getVertexEps())) return ERR_SINGULAR;
  *out = std::move(curve);
  if (origToFlipped) *origToFlipped = toSurface;
  if (exact) *exact = true;
  return ERR_SUCCESS;
}

// The profiles themselves, and what lies between two copies of one curve.
Err RuledSurf::makeExactIsoline(double start, double end, double value, Owner<GCurve>* out, TrfParam* toSurface) const {
  for (int i = 0; i < 2; ++i) {
    if (!almostEqual(value, i)) continue;
    return isPoint(i) ? ERR_SINGULAR : makeMovedProfile(i, vecGetZero(), start, end, out, toSurface);
  }
  if (isPoint(0) || isPoint(1)) return ERR_NOT_APPLICABLE;
  bool areTranslates = false;
  double translation[3];
  if (curvesAreParallel(curveAt(0), curveAt(1), &areTranslates, translation, true)) {
    A_WARN(5, "curvesAreParallel failed in createIsoparametricCurve; resorting to a numerical approximation.");
    return ERR_FAILURE;
  }
  if (!areTranslates) return ERR_NOT_APPLICABLE;
  vecScale(translation, value, translation);
  return makeMovedProfile(0, translation, start, end, out, toSurface);
}
