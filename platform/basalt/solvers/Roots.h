// Roots of polynomials and of trigonometric equations.
#pragma once

#include <complex>

#include "basalt/Codes.h"
#include "basalt/containers/Arr.h"

// c0 + c1 t + c2 t^2 = 0, constant first. Returns the number of real roots, ascending, a double root counted once;
// -1 when all coefficients are 0. Both entries are always written.
int quadraticEqnRoots(double c0, double c1, double c2, double roots[2]);

// All complex roots of a real polynomial, constant first, ascending by real part; `roots` has room for `degree` of
// them. *count is smaller when leading coefficients vanish beside the others. A double root is two equal ones, and two
// real ones also when rounding has driven them into the complex plane. That is judged for a variable of the order of 1:
// divide lengths by the size of the shape first, or tangent contacts get lost. All coefficients 0: ERR_BAD_ARGUMENTS.
Err polyEqnRoots(int degree, double const* coeffs, std::complex<double>* roots, int* count);

// a cos t + b sin t + c = 0. The roots lie in [0, TWO_PI), ascending, at most two. ERR_SINGULAR when every t is a root.
Err linearTrigonometricEqnRoots(double a, double b, double c, Arr<double>* roots);
