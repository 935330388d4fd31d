// Cubic Hermite basis and the spans of a sequence of parameters.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/VecAccessor.h"

// The four basis polynomials on [0, 1], in this order: value at 0, value at 1, slope at 0, slope at 1. Each output is an
// array of 4 or null.
void evalHermitePolynomials(double t, double* value, double* d1 = nullptr, double* d2 = nullptr);

// At an inner parameter: the span that starts there, or the one that ends there.
enum ParamSide { PS_ABOVE = 0, PS_BELOW = 1 };

// The index of the ascending parameter at which the span of t begins. Outside the range: the first or last span.
Err findSpanForParameter(VecAccessorByValue<double> const& params, double t, ParamSide side, int* span);
