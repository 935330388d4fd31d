/*
 * Works coordinate by coordinate, reading index k of the inputs before writing out[k].
 */
#include "gnodeutil/VecLinCom3.h"

double* vecLinCom3(double a, double const* u, double b, double const* v, double c, double const* w, double* out) {
  for (int k = 0; k < 3; ++k) out[k] = a * u[k] + b * v[k] + c * w[k];
  return out;
}
