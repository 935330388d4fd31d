/*
 * Converts splines to lines and to Hermite splines, tells whether two splines differ only by a
 * translation, and builds a NURBS curve from quadratic coefficients. The conversions sample or fit
 * the source through its evaluation, while the comparisons work on the stored knots and points
 * without evaluating anything. Both comparisons take the offset from the first pair of points,
 * confirm it on the others and report through the same helper. The functions share no state.
 */
#include "pictor/curves/splines/SplineFunctions.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/CurveFollower.h"
#include "pictor/curves/CurveParams.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

// Tests eight places in each knot span against the chord from start to end. The line is set only
// after they have passed.
bool convertSplineToLine(GCurve const* spline, GLine* line, double tol) {
  constexpr int stepsPerSpan = 8;
  double range[2], start[3], end[3], dir[3];
  if (!spline || !line || spline->getGeomParamRange(range)) return false;
  spline->evaluate(false, range[0], start);
  spline->evaluate(false, range[1], end);
  vecSub(end, start, dir);
  // Without a distance between the ends, as for a closed curve, there is no direction to test
  // against.
  if (vecUnit(dir)) return false;

  double reached = 0;
  for (double t0 = range[0], t1; t0 < range[1]; t0 = t1) {
    t1 = std::min(spline->getNextKnot(t0), range[1]);
    for (int i = 1; i <= stepsPerSpan; ++i) {
      double pnt[3], offset[3];
      spline->evaluate(false, std::lerp(t0, t1, double(i) / stepsPerSpan), pnt);
      vecSub(pnt, start, offset);
      double const along = vecDot(offset, dir);
      // The distance alone would accept a curve that doubles back on its own line. Places at 0, 2,
      // 1 and 3 along the chord fail at the third.
      if (along < reached - DOUBLE_EPS || linePntDist(pnt, start, dir) > tol) return false;
      reached = along;
    }
  }
  return line->setEnds(start, end) == ERR_SUCCESS;
}

// The number of steps grows with the degree: a plain cubic takes 1 for each span, a plain quintic
// 3, a rational quadratic 2. The result is null if the source is unusable or the fit fails.
Owner<GHermiteSpline> convertGNurbSplineToHermiteSpline(GNurbSpline const* spline) {
  if (!spline || !spline->isConstructed()) return nullptr;
  // A cubic span is taken over as it is, others are fitted from more than one.
  int const stepsPerSpan = std::max(1, spline->getDegree() - 2 + (spline->isRational() ? 2 : 0));
  double range[2];
  spline->getNaturalRange(range);
  // The bounds of an open spline may reach beyond its natural range, and the fit has to cover
  // them.
  if (spline->isBound() && !spline->isPeriodic()) {
    range[0] = std::min(range[0], spline->getEndParam(0));
    range[1] = std::max(range[1], spline->getEndParam(1));
  }
  Owner<GHermiteSpline> converted(new GHermiteSpline);
  CurveFollower follower(*spline, range, stepsPerSpan);
  if (converted->approximateFcn(follower)) return nullptr;
  converted->assignGInfo(*spline);
  // Bounds are cleared first and then set only from a bound source, so the result has either the
  // source's bounds or none.
  converted->unBoundCurve();
  if (spline->isBound()) converted->boundCurve(spline->getEndParam(0), spline->getEndParam(1));
  return converted;
}

namespace {
bool areAlmostEqual(Arr<double> const& a, Arr<double> const& b) {
  // With both ends given, lists of different lengths are unequal rather than read past their end.
  return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](double x, double y) { return almostEqual(x, y); });
}

// The vector that moves all points of one curve to those of the other.
bool findOffset(int numPnts, auto const& getPnt1, auto const& getPnt2, double* offset) {
  // Reads the first points unconditionally, so there must be at least one pair. The offset is
  // written even if a later pair disagrees.
  vecSub(getPnt2(0), getPnt1(0), offset);
  for (int i = 1; i < numPnts; ++i) {
    double moved[3];
    vecAdd(getPnt1(i), offset, moved);
    if (!vecAlmostEqual(moved, getPnt2(i))) return false;
  }
  return true;
}

Err reportParallel(bool areParallel, double const* found, bool* parallel, double* offset) {
  *parallel = areParallel;
  // Replaces a candidate that was found but not confirmed by the null vector.
  if (offset) vecScale(found, areParallel ? 1 : 0, offset);
  return ERR_SUCCESS;
}
}  // namespace

Err hermiteSplinesAreParallel(GHermiteSpline const* c1, GHermiteSpline const* c2, bool* parallel, double* offset,
                              bool bounded) {
  if (!c1 || !c2 || !parallel || (bounded && !(c1->isBound() && c2->isBound()))) return ERR_BAD_ARGUMENTS;
  if (c1->getSpanKnots().empty() || c2->getSpanKnots().empty()) return ERR_FAILURE;
  Arr<double[3]> const &tangents1 = c1->getTangents(), &tangents2 = c2->getTangents();
  double found[3] = {0, 0, 0};
  // The offset is searched last, after the parameters have proved equal in number and value, so
  // both point lists can be indexed together.
  bool const areParallel =
      c1->isPeriodic() == c2->isPeriodic() && areAlmostEqual(c1->getParams(), c2->getParams()) &&
      (!bounded || haveSameBounds(*c1, *c2)) &&
      std::equal(tangents1.begin(), tangents1.end(), tangents2.begin(),
                 [](auto const& a, auto const& b) { return vecAlmostEqual(a, b); }) &&
      findOffset(
          c1->getNumParams(), [&](int i) { return c1->getPnts()[i]; }, [&](int i) { return c2->getPnts()[i]; }, found);
  return reportParallel(areParallel, found, parallel, offset);
}

Err nurbSplinesAreParallel(GNurbSpline const* c1, GNurbSpline const* c2, bool* parallel, double* offset, bool bounded) {
  if (!c1 || !c2 || !parallel || (bounded && !(c1->isBound() && c2->isBound()))) return ERR_BAD_ARGUMENTS;
  if (!c1->isConstructed() || !c2->isConstructed()) return ERR_FAILURE;
  Arr<WPoint> const &pnts1 = c1->getCtrlPnts(), &pnts2 = c2->getCtrlPnts();
  double found[3] = {0, 0, 0};
  // Equal degrees and equally many knots imply equally many control points. The comparison of
  // weights and the search for the offset, which come later in the chain, depend on that.
  bool const areParallel =
      c1->getDegree() == c2->getDegree() && c1->isRational() == c2->isRational() &&
      c1->isPeriodic() == c2->isPeriodic() && areAlmostEqual(c1->getKnots(), c2->getKnots()) &&
      (!bounded || haveSameBounds(*c1, *c2)) &&
      (!c1->isRational() || std::equal(pnts1.begin(), pnts1.end(), pnts2.begin(),
                                       [](WPoint const& a, WPoint const& b) { return almostEqual(a.w, b.w); })) &&
      findOffset(
          pnts1.size(), [&](int i) { return &pnts1[i].x; }, [&](int i) { return &pnts2[i].x; }, found);
  return reportParallel(areParallel, found, parallel, offset);
}

// The numerator is c0 + c1 t + c2 t², and w holds the coefficients of the denominator in the same
// order. A null w means the constant 1 and a curve that isn't rational. The output is assigned
// only on success.
Err constructRationalQuadraticSplineCurve(double const* c0, double const* c1, double const* c2, double const w[3],
                                          double t0, double t1, Owner<GCurve>* curve) {
  if (!c0 || !c1 || !c2 || !curve || !std::isfinite(t0) || !std::isfinite(t1)) return ERR_BAD_ARGUMENTS;
  if (!(t0 < t1)) return ERR_FAILURE;
  double const one[3] = {1, 0, 0};
  double const* weights = w ? w : one;

  // The control points are the values at (t0, t0), (t0, t1) and (t1, t1) of the form that is linear in each parameter.
  double const sums[3] = {2 * t0, t0 + t1, 2 * t1}, products[3] = {t0 * t0, t0 * t1, t1 * t1};
  Arr<WPoint> pnts(3);
  for (int i = 0; i < 3; ++i) {
    // For x = t² between 0 and 2 this gives the control values 0, 0 and 4. At t = 1 they are
    // weighted by 1/4, 1/2 and 1/4, which makes 1 as it should.
    auto const blossom = [&](double a, double b, double c) { return a + b * sums[i] / 2 + c * products[i]; };
    double const weight = blossom(weights[0], weights[1], weights[2]);
    // Stricter than a positive denominator on the range: 4t² - 4t + 1.1 stays at or above 0.1
    // between 0 and 1, but its middle weight is 1.1 - 2 = -0.9, so it is refused.
    if (!(weight > DOUBLE_EPS)) return ERR_FAILURE;
    pnts[i] = {blossom(c0[0], c1[0], c2[0]) / weight, blossom(c0[1], c1[1], c2[1]) / weight,
               blossom(c0[2], c1[2], c2[2]) / weight, weight};
  }
  Arr<double> knots;
  // Three equal knots at either end make a single span that starts in the first control point and
  // ends in the last.
  for (int i = 0; i < 6; ++i) knots.append(i < 3 ? t0 : t1);
  Owner<GNurbSpline> spline(new GNurbSpline(2, w != nullptr, false, pnts, knots));
  if (!spline->isConstructed()) return ERR_BAD_ARGUMENTS;
  spline->boundCurve(t0, t1);
  *curve = std::move(spline);
  return ERR_SUCCESS;
}
