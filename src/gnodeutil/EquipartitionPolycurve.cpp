/*
 * Walks a chain of curves and sets down n + 1 places at equal parameter steps. The bounds are
 * first clamped onto their curves, then the interval's length is summed curve by curve and divided
 * by n. The walk moves a target parameter by that step and carries what is left over each joint
 * into the next curve. Curve numbers are taken modulo the chain's size, which lets an interval
 * pass the last curve and go on from the first.
 */
#include "gnodeutil/EquipartitionPolycurve.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/PolycurveFunctions.h"

static char const A_SOURCE[] = "MockUtils";

using Chain = Arr<GCurve const*>;

// The place itself, moved into the exact range of its curve.
static Err placeOnChain(Chain const& curves, PolycurveParam const& bound, PolycurveParam& place) {
  if (bound.curve < 0 || bound.curve >= curves.size()) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  double range[2];
  curves[bound.curve]->getEndParams(range);
  // Written as a negated test so that a parameter that isn't a number is rejected too.
  if (!(bound.param >= range[0] - DOUBLE_EPS && bound.param <= range[1] + DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Param boundaries are out of range");
  place = {bound.curve, std::max(range[0], std::min(bound.param, range[1]))};
  return ERR_SUCCESS;
}

// How many curves further the interval ends.
static int countMoves(Chain const& curves, PolycurveParam const& start, PolycurveParam const& end, bool overTheEnd) {
  // With 4 curves, from curve 3 to curve 1 over the end: 1 - 3 + 4 = 2 moves, through curve 0.
  return end.curve - start.curve + (overTheEnd ? curves.size() : 0);
}

static double measureInterval(Chain const& curves, PolycurveParam const& start, PolycurveParam const& end,
                              bool overTheEnd) {
  int const last = countMoves(curves, start, end, overTheEnd);
  double length = 0;
  for (int i = 0; i <= last; ++i) {
    GCurve const& curve = *curves[(start.curve + i) % curves.size()];
    // The first and the last curve count only in part. On a single curve from 0 to 10, an interval
    // from 8 over the end to 3 gives (10 - 8) + (3 - 0) = 5.
    length += (i == last ? end.param : curve.getEndParam(1)) - (i == 0 ? start.param : curve.getEndParam(0));
  }
  return length;
}

Err equipartitionPolycurveInParametricSpace(Arr<GCurve const*> const& curves, int n, Arr<PolycurveParam>* out,
                                            PolycurveParam const* bounds) {
  if (n < 1 || curves.empty() || !out) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (curves.find(nullptr) >= 0) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Missing curve");

  // Decided from the bounds as given. Clamping can shift them by up to the tolerance, so the order
  // is compared again below.
  bool const overTheEnd = bounds && bounds[1] < bounds[0];
  PolycurveParam start(0, curves.front()->getEndParam(0));
  PolycurveParam end(curves.size() - 1, curves.back()->getEndParam(1));
  if (bounds) {
    if (Err const err = placeOnChain(curves, bounds[1], end)) return err;
    if (Err const err = placeOnChain(curves, bounds[0], start)) return err;
  }
  if (start.curve == end.curve && std::abs(start.param - end.param) < DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 8,
                  "Bounding parameters are too close to each other. Wrong parameters? Too short curve in a polycurve? "
                  "Failing equipartition");
  if ((end < start) != overTheEnd)
    return A_FAIL(ERR_FAILURE, 8,
                  "'Over the end' condition indavertantly flipped - error in the utility logic. Failing equipartition");

  out->resize(n + 1);
  (*out)[0] = start;
  (*out)[n] = end;
  if (n == 1) return ERR_SUCCESS;
  double const step = measureInterval(curves, start, end, overTheEnd) / n;
  // Also catches a step that isn't a number, on which the walk's comparisons would all fail.
  if (!(step >= DOUBLE_EPS)) return ERR_FAILURE;

  int curve = start.curve;
  int movesLeft = countMoves(curves, start, end, overTheEnd);
  double target = start.param + step;
  // Two curves from 0 to 10 with n = 4 have step 5. The places between the ends are 5 on curve 0,
  // then its end 10, then 5 on curve 1.
  for (int k = 1; k < n;) {
    double const curveEnd = curves[curve]->getEndParam(1);
    if (target < curveEnd - DOUBLE_EPS) {
      (*out)[k++] = {curve, target};
      target += step;
      continue;
    }
    double rest = target - curveEnd;
    // A target within the tolerance of a joint is put on the end of this curve, and one more step
    // is added so that the next curve doesn't get the same place again.
    if (target <= curveEnd + DOUBLE_EPS) {
      (*out)[k++] = {curve, curveEnd};
      rest += step;
    }
    // k is tested first: once the last inner place is set, no further move is needed and none may
    // be counted.
    if (k < n && movesLeft-- == 0)
      return A_FAIL(ERR_FAILURE, 8, "Too many over the end movements - error in logic. Failing the equipartition");
    curve = (curve + 1) % curves.size();
    target = curves[curve]->getEndParam(0) + rest;
  }
  return ERR_SUCCESS;
}
