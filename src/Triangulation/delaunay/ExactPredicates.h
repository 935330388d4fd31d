// Orientation and in-circle tests whose sign is exact for all doubles whose products stay in range.
//
// A plain evaluation with an error bound answers nearly always; only close calls pay for exact arithmetic. This needs
// plain IEEE doubles: no fused or reordered operations.
#pragma once

#include <cmath>

namespace ExactPredicates {

constexpr double ROUNDING = 0x1p-53;  // half the distance from 1 to the next double
constexpr double ORIENTATION_BOUND = (3 + 16 * ROUNDING) * ROUNDING;
constexpr double IN_CIRCLE_BOUND = (10 + 96 * ROUNDING) * ROUNDING;

double orientationOfCloseCall(double const* a, double const* b, double const* c, double magnitude);
double inCircleOfCloseCall(double const* a, double const* b, double const* c, double const* d, double magnitude);

}

// Positive when a, b, c turn counter-clockwise, 0 when they lie on a line.
inline double orientation(double const* a, double const* b, double const* c) {
  double const left = (a[0] - c[0]) * (b[1] - c[1]);
  double const right = (a[1] - c[1]) * (b[0] - c[0]);
  double const result = left - right;
  double const magnitude = std::abs(left) + std::abs(right);
  if (std::abs(result) >= ExactPredicates::ORIENTATION_BOUND * magnitude) return result;
  return ExactPredicates::orientationOfCloseCall(a, b, c, magnitude);
}

// Positive when d lies inside the circle through a, b and c, which turn counter-clockwise; 0 when it lies on it.
inline double inCircle(double const* a, double const* b, double const* c, double const* d) {
  double const ax = a[0] - d[0], ay = a[1] - d[1];
  double const bx = b[0] - d[0], by = b[1] - d[1];
  double const cx = c[0] - d[0], cy = c[1] - d[1];
  double const bxcy = bx * cy, cxby = cx * by;
  double const cxay = cx * ay, axcy = ax * cy;
  double const axby = ax * by, bxay = bx * ay;
  double const aLift = ax * ax + ay * ay, bLift = bx * bx + by * by, cLift = cx * cx + cy * cy;
  double const result = aLift * (bxcy - cxby) + bLift * (cxay - axcy) + cLift * (axby - bxay);
  double const magnitude = (std::abs(bxcy) + std::abs(cxby)) * aLift + (std::abs(cxay) + std::abs(axcy)) * bLift +
                           (std::abs(axby) + std::abs(bxay)) * cLift;
  if (std::abs(result) > ExactPredicates::IN_CIRCLE_BOUND * magnitude) return result;
  return ExactPredicates::inCircleOfCloseCall(a, b, c, d, magnitude);
}
