/*
 * Reduces periodic values to one period and tests angles against arcs. Both angle functions rest
 * on the remainder from intoTurn, while putInRange counts whole periods, so it can report the
 * shift.
 */
#include "basalt/geometry/Periods.h"

#include <cmath>
#include <limits>

#include "basalt/Codes.h"

namespace {

constexpr double WINDOW_ROUNDING = 1e-12;  // in periods

// Signed; 0 for a value in the window.
double periodsToWindow(double value, double centre, double period) {
  double const offset = (value - centre) / period;
  // With centre 0 and period 2, value 7 has offset 3.5 and needs -3 periods, which puts it at 1,
  // the window's end.
  if (offset > 0.5 + WINDOW_ROUNDING) return -std::ceil(offset - 0.5 - WINDOW_ROUNDING);
  if (offset < -0.5 - WINDOW_ROUNDING) return std::ceil(-offset - 0.5 - WINDOW_ROUNDING);
  return 0;
}

}

double intoTurn(double angle) {
  double const rest = std::fmod(angle, TWO_PI);
  double const turned = rest < 0 ? rest + TWO_PI : rest;
  // A tiny negative rest plus TWO_PI can round to TWO_PI itself, which is outside the range.
  return turned < TWO_PI ? turned : 0.0;
}

double putInRange(double value, double centre, double period, int* periodsAdded, bool* ambiguous) {
  double const count = period > 0 ? periodsToWindow(value, centre, period) : 0.0;
  // So far out, the value has no digits left within a period.
  bool const isUsable = period > 0 && std::isfinite(period) && std::fabs(count) <= std::numeric_limits<int>::max() &&
                        std::isfinite(value) && std::isfinite(centre);
  double const moved = isUsable && count != 0 ? value + count * period : value;
  if (periodsAdded) *periodsAdded = isUsable ? static_cast<int>(count) : 0;
  if (ambiguous) *ambiguous = !isUsable || period / 2 - std::fabs(moved - centre) <= DOUBLE_EPS;
  return moved;
}

bool angleBetween(double a, double b, double angle, double tol) {
  // Tested before the reduction, which would turn a full sweep into 0.
  if (b - a >= TWO_PI - DOUBLE_EPS) return true;
  double const sweep = intoTurn(b - a), offset = intoTurn(angle - a);
  return offset <= sweep + tol || offset >= TWO_PI - tol;
}
