/*
 * Does the arithmetic for curves of the form centre + cos t a + sin t b + t rise, and keeps the
 * frames of such curves orthonormal. The frame functions work on local copies and write their
 * results last, so a failure leaves the caller's frame as it was; initOrthonormal builds on that
 * to find a substitute.
 */
#include "pictor/curves/analytic/CircularMotion.h"

#include <algorithm>
#include <cmath>

#include "basalt/Geometry.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "GArc";

// The rise is linear in t, so it has dropped out by the second derivative and doesn't appear here.
void CircularMotion::evaluateThirdDerivative(double t, double scale, double* D3) const {
  vecLinCom(scale * scale * scale * std::sin(t), a, -scale * scale * scale * std::cos(t), b, D3);
}

void CircularMotion::getBox(double t0, double t1, double* min, double* max) const {
  if (t1 < t0) std::swap(t0, t1);
  for (int i = 0; i < 3; ++i) {
    auto const valueAt = [&](double t) { return centre[i] + std::cos(t) * a[i] + std::sin(t) * b[i] + t * rise[i]; };
    double lo = valueAt(t0), hi = valueAt(t1);
    if (hi < lo) std::swap(lo, hi);

    // The coordinate is amplitude cos(t - phase) + t rise: it has a maximum and a minimum in each turn, or none. With the
    // rise the greatest and the least stand in the first or in the last turn.
    double const amplitude = std::hypot(a[i], b[i]), phase = std::atan2(b[i], a[i]);
    if (amplitude > std::fabs(rise[i])) {
      double const lag = std::asin(rise[i] / amplitude);
      // The slope is zero where sin(t - phase) = rise / amplitude, which has two solutions in each
      // turn. The condition above keeps the argument of asin within -1 and 1.
      for (double const extreme : {phase + lag, phase + PI - lag}) {
        // Moves the extreme by whole turns to the first one not before t0. With extreme 0, t0 = 1
        // and t1 = 7 both first and last are 6.28; with t1 = 6 first lies beyond the stretch and
        // is skipped.
        double const first = extreme + TWO_PI * std::ceil((t0 - extreme) / TWO_PI);
        double const last = extreme + TWO_PI * std::floor((t1 - extreme) / TWO_PI);
        if (first > t1) continue;
        auto const [least, greatest] = std::minmax({lo, hi, valueAt(first), valueAt(last)});
        lo = least;
        hi = greatest;
      }
    }
    min[i] = lo;
    max[i] = hi;
  }
}

namespace {

// The part of v across the unit vector dir, made unit. The second pass removes what rounding leaves along dir.
Err makeOrthogonal(double const* dir, double* v) {
  for (int pass = 0; pass < 2; ++pass) {
    vecLinCom(1, v, -vecDot(v, dir), dir, v);
    if (vecUnit(v)) return ERR_SINGULAR;
  }
  return ERR_SUCCESS;
}

void assign(double const* from, double* to) { std::copy_n(from, 3, to); }

}

// The first direction keeps its line and the second gives way: x = (1, 0, 0) and y = (1, 1, 0) end
// as (1, 0, 0) and (0, 1, 0).
Err setOrthonormal(double const* newX, double const* newY, double* x, double* y) {
  double unitX[3], unitY[3];
  if (!newX || vecUnit(newX, unitX)) assign(x, unitX);
  if (!newY || vecUnit(newY, unitY)) assign(y, unitY);
  if (makeOrthogonal(unitX, unitY)) return ERR_SINGULAR;
  assign(unitX, x);
  assign(unitY, y);
  return ERR_SUCCESS;
}

void initOrthonormal(double const* newX, double const* newY, double* x, double* y) {
  if (!setOrthonormal(newX, newY, x, y)) return;
  if (newX) (void)vecUnit(newX, x);
  getOrientedOrthoVecFrom(x, y);
}

// The images of the directions have the length of the factor, so they are divided by it. The
// negated comparison also rejects a factor that is NaN.
Err transformCircle(Trf const& trf, double* centre, double* x, double* y, double* scale, bool* mirrors) {
  double newCentre[3], newX[3], newY[3];
  trf.transformPoint(centre, newCentre);
  trf.transformVector(x, newX);
  trf.transformVector(y, newY);
  bool isMirror = false;
  double factor = 0;
  if (!XYZ(newCentre).isFinite() || !trf.isConformal(&isMirror, &factor) || !(factor > DOUBLE_EPS)) return ERR_FAILURE;
  vecScale(newX, 1 / factor, newX);
  vecScale(newY, 1 / factor, newY);
  if (setOrthonormal(newX, newY, x, y)) return ERR_FAILURE;
  assign(newCentre, centre);
  *scale = factor;
  if (mirrors) *mirrors = isMirror;
  return ERR_SUCCESS;
}

// -1 is reported and becomes 0; a value between -DOUBLE_EPS and 0 becomes 0 silently.
double checkedRadius(double radius) {
  if (radius < -DOUBLE_EPS) A_WARN(8, "Negative radius for GArc.");
  return radius > 0 ? radius : 0;
}
