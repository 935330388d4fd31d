/*
 * Turns a stretch of a spline into homogeneous Bernstein control points and draws bounds from
 * them. A Hermite spline is converted from the values and derivatives at both ends, while a NURBS
 * delivers its span itself. Derivative bounds come from repeated differences of the control
 * points; box bounds come from halving each coordinate until the control points close in on the
 * curve. The points are relative to the span's origin, which growBox adds back.
 */
#include "pictor/curves/splines/BezierSpan.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

// Written as a negation so that a NaN weight counts as a pole too.
bool BezierSpan::hasPole() const {
  return std::any_of(pnts, pnts + degree + 1, [](double const* pnt) { return !(pnt[3] > 0); });
}

// The curve C is a quotient, w C = A. Each derivative of this product bounds the next derivative of C by the former ones.
double BezierSpan::getDerivBound(int order) const {
  if (hasPole()) return UNSET_DOUBLE;
  double rows[MAX_DEGREE + 1][4];
  std::copy_n(&pnts[0][0], 4 * (degree + 1), &rows[0][0]);
  double smallestWeight = UNSET_DOUBLE;
  for (int i = 0; i <= degree; ++i) smallestWeight = std::min(smallestWeight, rows[i][3]);

  // Measured from the middle, where the curve itself adds least.
  double middle[3];
  vecLinCom(0.5 / rows[0][3], rows[0], 0.5 / rows[degree][3], rows[degree], middle);
  double bounds[4] = {0, 0, 0, 0}, weightBounds[4] = {0, 0, 0, 0};
  for (int i = 0; i <= degree; ++i) {
    // Taking weight times middle from each point shifts the curve without changing its
    // derivatives, and leaves the weight column as it is.
    vecLinCom(1, rows[i], -rows[i][3], middle, rows[i]);
    bounds[0] = std::max(bounds[0], vecLength(rows[i]) / rows[i][3]);
  }

  static constexpr int binomials[4][4] = {{1}, {1, 1}, {1, 2, 1}, {1, 3, 3, 1}};
  double factor = 1;
  for (int k = 1; k <= order; ++k) {
    int const lowered = degree - k;
    // After k rounds this is degree! / (degree - k)! / length^k: for a cubic of length 2 it runs
    // 1.5, 1.5, 0.75. Beyond the degree it is zero and no row is left, so only the weight terms
    // add to the bound.
    factor *= (lowered + 1) / length;
    for (int i = 0; i <= lowered; ++i) {
      for (int axis = 0; axis < 4; ++axis) rows[i][axis] = rows[i + 1][axis] - rows[i][axis];
      bounds[k] = std::max(bounds[k], factor * vecLength(rows[i]));
      weightBounds[k] = std::max(weightBounds[k], factor * std::fabs(rows[i][3]));
    }
    // For k = 2 this adds 2 |w'| |C'| + |w''| |C|, which needs the bounds of the lower orders to
    // be finished.
    for (int j = 1; j <= k; ++j) bounds[k] += binomials[k][j] * weightBounds[j] * bounds[k - j];
    bounds[k] /= smallestWeight;
  }
  return bounds[order];
}

namespace {
// One coordinate of a span: a quotient of two polynomials.
struct Coordinate {
  int degree;
  double numerators[BezierSpan::MAX_DEGREE + 1];
  double weights[BezierSpan::MAX_DEGREE + 1];

  // A curve that leaves its natural range may run through infinity.
  bool hasPole() const { return weights[0] <= 0 || weights[degree] <= 0; }

  // No place of the span is higher.
  double getTop() const {
    double top = -UNSET_DOUBLE;
    for (int i = 0; i <= degree; ++i) {
      // The hull argument needs positive weights. An unlimited top makes findHighest go on halving
      // instead of trusting it.
      if (weights[i] <= 0) return UNSET_DOUBLE;
      top = std::max(top, numerators[i] / weights[i]);
    }
    return top;
  }

  // Keeps the second half.
  Coordinate splitOffFirstHalf() {
    Coordinate first{degree, {}, {}};
    ::splitOffFirstHalf(degree, numerators, first.numerators);
    ::splitOffFirstHalf(degree, weights, first.weights);
    return first;
  }
};

// Halves the span until its control points rise above the highest known place by no more than rounding.
void findHighest(Coordinate rest, double tol, int depth, double* highest) {
  // Ends the recursion where rounding or a pole keeps the control points from closing in.
  constexpr int maxDepth = 40;
  if (depth > maxDepth || rest.hasPole() || rest.getTop() <= *highest + tol) return;
  Coordinate const first = rest.splitOffFirstHalf();
  *highest = std::max(*highest, rest.numerators[0] / rest.weights[0]);
  findHighest(first, tol, depth + 1, highest);
  findHighest(rest, tol, depth + 1, highest);
}
}  // namespace

void BezierSpan::growBox(Outline* box) const {
  for (int axis = 0; axis < 3; ++axis) {
    // The lowest place is the highest one of the mirrored coordinate. With origin 5 and a lower
    // bound of 2 the search starts at 3 and turns back into 5 - 3 = 2.
    for (int const sign : {1, -1}) {
      Coordinate coordinate{degree, {}, {}};
      double size = std::fabs(origin[axis]);
      for (int i = 0; i <= degree; ++i) {
        coordinate.numerators[i] = sign * pnts[i][axis];
        coordinate.weights[i] = pnts[i][3];
        size = std::max(size, std::fabs(pnts[i][axis] / pnts[i][3]));
      }
      double& bound = sign > 0 ? box->m_max[axis] : box->m_min[axis];
      double highest = sign * (bound - origin[axis]);
      findHighest(coordinate, 1e-14 * size, 0, &highest);
      double const found = origin[axis] + sign * highest;
      // Adding the origin back may round inwards, so the old bound is kept if it reaches further.
      bound = sign > 0 ? std::max(bound, found) : std::min(bound, found);
    }
  }
}

// Repeated averaging after de Casteljau. The coefficients 0, 4, 2 give 0, 2, 2.5 for the first
// half and leave 2.5, 3, 2 in place; both halves share the value in the middle.
void splitOffFirstHalf(int degree, double* coeffs, double* first) {
  for (int level = 0; level <= degree; ++level) {
    first[level] = coeffs[0];
    for (int i = 0; i < degree - level; ++i) coeffs[i] = (coeffs[i] + coeffs[i + 1]) / 2;
  }
}

static BezierSpan getCubic(GSpline const& spline, double t0, double t1) {
  BezierSpan span;
  double start[2][3], end[2][3];
  // The sides point into the stretch, so that at a knot the derivatives come from this span and
  // not from its neighbour.
  spline.evaluateSide(t0, PS_ABOVE, 1, start);
  spline.evaluateSide(t1, PS_BELOW, 1, end);
  span.degree = 3;
  span.length = t1 - t0;
  std::copy_n(start[0], 3, span.origin);
  vecZero(span.pnts[0]);
  vecScale(start[1], span.length / 3, span.pnts[1]);
  vecSub(end[0], start[0], span.pnts[3]);
  vecLinCom(1, span.pnts[3], -span.length / 3, end[1], span.pnts[2]);
  for (int i = 0; i <= span.degree; ++i) span.pnts[i][3] = 1;
  return span;
}

bool getBezierSpan(GCurve const& curve, double t0, double t1, BezierSpan* span) {
  int const type = curve.curveType();
  if (type != GCT_HERMITE && type != GCT_NURBS) return false;
  auto const& spline = static_cast<GSpline const&>(curve);
  if (spline.getSpanKnots().empty()) return false;
  if (type == GCT_HERMITE) {
    *span = getCubic(spline, t0, t1);
    return true;
  }
  auto const& nurbs = static_cast<GNurbSpline const&>(curve);
  *span = nurbs.getBezierSpan(t0, t1);
  // Exact ones make the weight steps exactly zero, which keeps DistanceSlope on its lower-degree
  // branch.
  for (int i = 0; i <= span->degree && !nurbs.isRational(); ++i) span->pnts[i][3] = 1;  // but for rounding they are
  return true;
}
