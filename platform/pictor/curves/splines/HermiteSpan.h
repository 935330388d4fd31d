// One cubic of a Hermite spline.
#pragma once

#include "basalt/solvers/Interpolation.h"

// Runs between two nodes, each with a point and a derivative. Refers to their data.
struct HermiteSpan {
  double t0, t1;
  double const *p0, *p1;
  double const *v0, *v1;

  // Derivatives 0 to `order`, at most 3.
  void evaluate(double t, int order, double (*derivs)[3]) const {
    double const step = t1 - t0;
    double value[4], slope[4], bend[4];
    evalHermitePolynomials((t - t0) / step, value, order > 0 ? slope : nullptr, order > 1 ? bend : nullptr);
    for (int k = 0; k < 3; ++k) {
      // The weights of the points add up to nothing in a derivative: their difference alone keeps its digits.
      double const chord = (p1[k] - p0[k]) / step;
      derivs[0][k] = value[0] * p0[k] + value[1] * p1[k] + step * (value[2] * v0[k] + value[3] * v1[k]);
      if (order > 0) derivs[1][k] = slope[1] * chord + slope[2] * v0[k] + slope[3] * v1[k];
      if (order > 1) derivs[2][k] = (bend[1] * chord + bend[2] * v0[k] + bend[3] * v1[k]) / step;
      if (order > 2) derivs[3][k] = 6 * (v0[k] + v1[k] - 2 * chord) / (step * step);
    }
  }
};
