// Lengths, boxes and closure of any curve.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"

// Arcs, ellipses and helices get a break at each quarter turn, which keeps the steps of the
// integration and of the boxes short. The other kinds answer UNSET_DOUBLE, which callers cut down
// to the end of their range.
double GCurve::getNextKnot(double t) const {
  int const type = curveType();
  if (type != GCT_ARC && type != GCT_ELLIPSE && type != GCT_HELIX) return UNSET_DOUBLE;
  double const quarter = std::floor(t / HALF_PI) + 1;
  // The answer must lie above t, or loops that go on from knot to knot would stand still. At t = 0
  // the floor is 0 and the knot HALF_PI; at HALF_PI the floor is 1 and the knot PI. If rounding
  // puts the product at or below t, the quarter after it is taken.
  return quarter * HALF_PI > t ? quarter * HALF_PI : (quarter + 1) * HALF_PI;
}

// Measured in the raw parameter, not along the curve. The ends of a given range may come in either
// order.
double GCurve::getRangeLength(double const range[2]) const {
  if (range) return std::fabs(range[1] - range[0]);
  double own[2];
  return getGeomParamRange(own) ? UNSET_DOUBLE : own[1] - own[0];
}

namespace {

class Speed : public crs::Closure2<double, double*, int> {
 public:
  explicit Speed(GCurve const& curve) : m_curve(curve) {}
  int operator()(double t, double* speed) const override {
    double deriv[3];
    m_curve.evaluate(false, t, nullptr, deriv);
    *speed = vecLength(deriv);
    return ERR_SUCCESS;
  }

 private:
  GCurve const& m_curve;
};

// A place where the curve has no speed along one coordinate axis.
class Turn : public BracketedRoot {
 public:
  Turn(GCurve const& curve, int axis) : m_curve(curve), m_axis(axis) {}
  Err f(double t, double* value) override {
    double deriv[3];
    m_curve.evaluate(false, t, nullptr, deriv);
    *value = deriv[m_axis];
    return ERR_SUCCESS;
  }

 private:
  GCurve const& m_curve;
  int m_axis;
};

}

// The length is the integral of the speed, taken piece by piece between knots. The ends may come
// in either order, so the result has no sign; an empty range gives 0.
double GCurve::lengthSlowlyComputed(double const range[2], double tol) const {
  double own[2];
  if (range) {
    own[0] = std::min(range[0], range[1]);
    own[1] = std::max(range[0], range[1]);
  } else if (getGeomParamRange(own)) {
    return UNSET_DOUBLE;
  }
  double total = 0;
  for (double t = own[0]; t < own[1];) {
    double const end = std::min(getNextKnot(t), own[1]);
    double piece = 0;
    // Each piece may err by its share of the range: with tol 1e-6 and four equal pieces that is
    // 2.5e-7 each, which adds up to tol again.
    integrate(Speed(*this), 1, t, end, &piece, tol * (end - t) / (own[1] - own[0]));
    total += piece;
    t = end;
  }
  return total;
}

double GCurve::exactLengthSlowlyComputed(double const range[2]) const {
  bool exact = false;
  double const length = approxLength(range, &exact);
  // The estimate sets the scale of the tolerance. A length of 0 would ask the integration for a
  // tolerance of 0, so it is returned as it is.
  return exact || length <= 0 ? length : lengthSlowlyComputed(range, DOUBLE_EPS * length);
}

bool GCurve::isDegenerate(double tol) const {
  // A curve is no shorter than the way between its places: that settles most questions where a length takes long to find.
  int const type = curveType();
  if (type == GCT_ELLIPSE || type == GCT_HERMITE || type == GCT_NURBS) {
    double start[3], pnt[3];
    evaluate(true, 0, start);
    // The end comes first and the middle second, because a closed curve ends where it starts: a
    // full ellipse shows its size only at 0.5.
    for (double const place : {1.0, 0.5}) {
      evaluate(true, place, pnt);
      if (vecDist(start, pnt) > tol) return false;
    }
  }
  return approxLength() <= tol;
}

bool GCurve::isTooShort(double const* tol) const {
  double const limit = (tol ? *tol : TessEpsCntrl().getShortCurveTol()) - DOUBLE_EPS;
  // isDegenerate also accepts a length equal to its tolerance. One double below the limit turns
  // that into a strict comparison.
  return isDegenerate(std::nextafter(limit, -UNSET_DOUBLE));  // shorter, not as short as
}

// Three ways lead to the result: a division where the speed is constant, an early answer where the
// end is reached, and Newton's steps for the rest.
Err GCurve::findNextParamGivenDist(double t, double dist, bool forward, double tol, double* next) const {
  if (!next || !std::isfinite(t) || !std::isfinite(dist) || !std::isfinite(tol)) return ERR_BAD_ARGUMENTS;
  double const sense = forward ? 1 : -1;
  dist = std::fabs(dist);
  // Keeps the tolerance above the rounding of the lengths; with less the steps below might not
  // settle.
  tol = std::max(tol, 1e-12 * (1 + dist));
  double range[2], period, speed;
  bool const cyclic = isParamCyclic(&period), endless = !m_bound && (cyclic || getGeomParamRange(range));
  // For a bound curve the condition above stops before it asks for the range, so it is filled
  // here.
  if (!endless) (void)getGeomParamRange(range);
  Speed const speedAt(*this);
  speedAt(t, &speed);

  int const type = curveType();
  if (type == GCT_LINE || type == GCT_ARC || type == GCT_HELIX) {
    if (speed <= DOUBLE_EPS) return ERR_SINGULAR;
    // With speed 2, range 0 to 10, t = 8 and 6 to go forward, place is 11 and beyond 1. The answer
    // is then the end, 10, with ERR_LEFT_WINDOW, as 2 units of length are missing.
    double const place = t + sense * dist / speed, beyond = endless ? 0 : (place - range[forward]) * sense;
    *next = beyond > 0 ? range[forward] : place;
    return beyond * speed > tol ? ERR_LEFT_WINDOW : ERR_SUCCESS;
  }

  auto const lengthTo = [&](double from, double to) {
    double const stretch[2] = {from, to};
    return lengthSlowlyComputed(stretch, tol / 10);
  };
  double end;
  if (endless) {
    // Whole turns are counted, not walked.
    double const turn = lengthTo(t, t + period);
    if (turn <= DOUBLE_EPS) return ERR_SINGULAR;
    // With a turn of length 10 and 23 to go, two turns are skipped and the remaining 3 are sought
    // within one period.
    double const turns = std::floor(dist / turn);
    t += sense * turns * period;
    dist -= turns * turn;
    end = t + sense * period;
  } else {
    end = range[forward];
    double const left = (end - t) * sense > 0 ? lengthTo(t, end) : 0;
    if (left <= dist + tol) {
      *next = end;
      return left < dist - tol ? ERR_LEFT_WINDOW : ERR_SUCCESS;
    }
  }

  // Newton's steps on the length, kept between the parameters that are known to lie before and behind the place.
  double before = t, behind = end, param = t, missing = dist;
  // A positive remainder means that the place lies further on, so param becomes the near limit,
  // otherwise the far one.
  for (int i = 0; i < 100 && std::fabs(missing) > tol; ++i) {
    (missing > 0 ? before : behind) = param;
    speedAt(param, &speed);
    double guess = param + sense * missing / speed;
    // The negated test also catches a guess that isn't a number or is infinite, as a speed of 0
    // gives. Halving the interval then still makes progress.
    if (!((guess - before) * sense > 0 && (behind - guess) * sense > 0)) guess = (before + behind) / 2;
    // Just the stretch between the two parameters is measured, not the whole way again. lengthTo
    // has no sign, so the direction of the step decides it.
    missing -= (guess - param) * sense > 0 ? lengthTo(param, guess) : -lengthTo(param, guess);
    param = guess;
  }
  *next = param;
  return ERR_SUCCESS;
}

Err GCurve::computeSegmentBBox(double t0, double t1, double* min, double* max) const {
  if (!min || !max || !std::isfinite(t0) || !std::isfinite(t1)) return ERR_BAD_ARGUMENTS;
  if (std::fabs(t0) >= UNSET_DOUBLE || std::fabs(t1) >= UNSET_DOUBLE) return ERR_FAILURE;
  if (t1 < t0) std::swap(t0, t1);
  Outline box;
  double place[3], deriv[3];
  evaluate(false, t0, place, deriv);
  box.addPoint(place);
  int const steps = getStepsPerPiece();
  for (double t = t0; t < t1;) {
    double const start = t, end = std::min(getNextKnot(t), t1);
    for (int i = 1; i <= steps; ++i) {
      // The last step takes the end itself, so that t lands on the knot without rounding and the
      // outer loop stops at t1.
      double const next = i < steps ? std::lerp(start, end, double(i) / steps) : end;
      double nextDeriv[3];
      evaluate(false, next, place, nextDeriv);
      box.addPoint(place);
      for (int axis = 0; axis < 3; ++axis) {
        double extreme;
        // A coordinate has an extreme inside the step where its derivative changes sign. If the
        // derivative is 0 at a sample, that point is in the box already.
        if (deriv[axis] * nextDeriv[axis] >= 0 || Turn(*this, axis).solve(t, next, &extreme)) continue;
        evaluate(false, extreme, place);
        box.addPoint(place);
      }
      std::copy_n(nextDeriv, 3, deriv);
      t = next;
    }
  }
  std::copy_n(box.m_min, 3, min);
  std::copy_n(box.m_max, 3, max);
  return ERR_SUCCESS;
}

Err GCurve::computeCurveClosure(TessEpsCntrl const& tols, bool* closed) const {
  return computeCurveClosureGivenTol(tols.getVertexEps(), closed);
}

Err GCurve::computeCurveClosureGivenTol(double tol, bool* closed, bool* smooth) const {
  if (!closed || !std::isfinite(tol)) return ERR_BAD_ARGUMENTS;
  // The tangents of a smooth curve agree within this.
  constexpr double tangentTol = 1e-3;
  double range[2], place[2][3], tangent[2][3];
  bool meets = false, goesOn = false;
  if (!getGeomParamRange(range)) {
    for (int end = 0; end < 2; ++end) evaluate(true, end, place[end], tangent[end]);
    meets = vecDist(place[0], place[1]) <= tol;
    // Directions are compared, not speeds, so both tangents are brought to unit length first. One
    // that has no direction rules smoothness out.
    goesOn = meets && !vecUnit(tangent[0]) && !vecUnit(tangent[1]) && vecDist(tangent[0], tangent[1]) <= tangentTol;
  }
  *closed = meets;
  if (smooth) *smooth = goesOn;
  return ERR_SUCCESS;
}
