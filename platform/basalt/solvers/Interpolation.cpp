/*
 * Evaluates the cubic Hermite basis with its first two derivatives in t, and finds by bisection
 * the span of an ascending sequence in which a parameter lies.
 */
#include "basalt/solvers/Interpolation.h"

namespace {

void fill(double* out, double value0, double value1, double slope0, double slope1) {
  if (!out) return;
  out[0] = value0;
  out[1] = value1;
  out[2] = slope0;
  out[3] = slope1;
}

}

void evalHermitePolynomials(double t, double* value, double* d1, double* d2) {
  double const s = 1 - t;
  fill(value, s * s * (1 + 2 * t), t * t * (3 - 2 * t), t * s * s, -t * t * s);
  fill(d1, -6 * t * s, 6 * t * s, s * (1 - 3 * t), t * (3 * t - 2));
  fill(d2, 12 * t - 6, 6 - 12 * t, 6 * t - 4, 6 * t - 2);
}

Err findSpanForParameter(VecAccessorByValue<double> const& params, double t, ParamSide side, int* span) {
  if (!span || params.size() < 2) return ERR_BAD_ARGUMENTS;
  int first = 0, last = params.size() - 2;
  while (first < last) {
    // Rounded up, so that first = middle always advances: with first 2 and last 3, middle is 3,
    // while 2 would repeat for ever.
    int const middle = (first + last + 1) / 2;
    double const start = params[middle];
    if (start < t || (start == t && side == PS_ABOVE)) {
      first = middle;
    } else {
      last = middle - 1;
    }
  }
  *span = first;
  return ERR_SUCCESS;
}
