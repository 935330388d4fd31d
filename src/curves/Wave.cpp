#include "curves/Wave.h"

#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/geometry/Periods.h"

double Wave::at(double t) const {
  return a * std::cos(t) + b * std::sin(t) + c * std::cos(2 * t) + d * std::sin(2 * t);
}

Wave Wave::shifted(double t) const {
  double const cos1 = std::cos(t), sin1 = std::sin(t), cos2 = std::cos(2 * t), sin2 = std::sin(2 * t);
  return {a * cos1 + b * sin1, b * cos1 - a * sin1, c * cos2 + d * sin2, d * cos2 - c * sin2};
}

// By the tangent of half the angle, which has no value at the half turn: the angle is counted from where that lies far from
// any root.
int Wave::findRoots(double roots[4]) const {
  constexpr int NUM_SAMPLES = 5;  // as many as tell the wave
  double origin = 0, greatest = -1;
  for (int k = 0; k < NUM_SAMPLES; ++k) {
    double const t = k * TWO_PI / NUM_SAMPLES, value = std::abs(at(t + PI));
    if (value <= greatest) continue;
    greatest = value;
    origin = t;
  }
  Wave const w = shifted(origin);
  double const coeffs[5] = {w.a + w.c, 2 * w.b + 4 * w.d, -6 * w.c, 2 * w.b - 4 * w.d, w.c - w.a};
  std::complex<double> tangents[4];
  int numTangents = 0, count = 0;
  if (polyEqnRoots(4, coeffs, tangents, &numTangents)) return 0;
  for (int i = 0; i < numTangents; ++i)
    if (tangents[i].imag() == 0) roots[count++] = putInRange(origin + 2 * std::atan(tangents[i].real()), 0, TWO_PI);
  std::sort(roots, roots + count);
  return count;
}
