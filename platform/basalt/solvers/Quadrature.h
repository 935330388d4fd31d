// Integration of functions of one variable.
#pragma once

#include "basalt/containers/Closure.h"

// Integrates a function with some number of components from t0 to t1; t1 < t0 changes the sign. The function takes the
// parameter and the array of its values and answers 0, or a code that ends the integration and comes back. 1: tol
// wasn't reached, *result is the best value found.
int integrate(crs::Closure2<double, double*, int> const& f, int components, double t0, double t1, double* result,
              double tol);
