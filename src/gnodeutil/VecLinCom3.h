// Combinations of three vectors.
#pragma once

// out = a u + b v + c w; out may be one of the vectors, and is returned.
double* vecLinCom3(double a, double const* u, double b, double const* v, double c, double const* w, double* out);
