#include "curves/Wave.h"

#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/geometry/Periods.h"

namespace {

struct Angle {
  double cos1, sin1, cos2, sin2;

  explicit Angle(double t) : cos1(std::cos(t)), sin1(std::sin(t)), cos2(std::cos(2 * t)), sin2(std::sin(2 * t)) {}
};

struct Sample {
  double t;
  Angle angle, opposite;

  explicit Sample(int fifth) : t(fifth * TWO_PI / 5), angle(t), opposite(t + PI) {}
};

double evaluate(Wave const& wave, Angle const& at) {
  return wave.a * at.cos1 + wave.b * at.sin1 + wave.c * at.cos2 + wave.d * at.sin2;
}

// The wave counted from another angle.
Wave shift(Wave const& wave, Angle const& by) {
  return {wave.a * by.cos1 + wave.b * by.sin1, wave.b * by.cos1 - wave.a * by.sin1, wave.c * by.cos2 + wave.d * by.sin2,
          wave.d * by.cos2 - wave.c * by.sin2};
}

}

// By the tangent of half the angle, which has no value at the half turn: the angle is counted from where that lies far from
// any root.
int Wave::findRoots(double roots[4]) const {
  // As many as tell a wave.
  static Sample const samples[] = {Sample(0), Sample(1), Sample(2), Sample(3), Sample(4)};
  Sample const* origin = samples;
  double greatest = -1;
  for (Sample const& sample : samples) {
    double const value = std::abs(evaluate(*this, sample.opposite));
    if (value <= greatest) continue;
    greatest = value;
    origin = &sample;
  }
  Wave const w = shift(*this, origin->angle);
  double const coeffs[5] = {w.a + w.c, 2 * w.b + 4 * w.d, -6 * w.c, 2 * w.b - 4 * w.d, w.c - w.a};
  std::complex<double> tangents[4];
  int numTangents = 0, count = 0;
  if (polyEqnRoots(4, coeffs, tangents, &numTangents)) return 0;
  for (int i = 0; i < numTangents; ++i)
    if (tangents[i].imag() == 0) roots[count++] = putInRange(origin->t + 2 * std::atan(tangents[i].real()), 0, TWO_PI);
  std::sort(roots, roots + count);
  return count;
}
