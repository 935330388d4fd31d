// Derivatives that make a chain of cubic Hermite spans smooth.
#pragma once

#include "basalt/Containers.h"

// Derivatives at the nodes of the C2 cubic spline through the points; at least two ascending nodes. A null end derivative
// leaves that end free: the second derivative is constant over the end span, so that collinear points give an exact line.
// A periodic spline has its first point again as its last, and no free or given ends.
void interpolateSplineDerivatives(Arr<double> const& params, Arr<double[3]> const& pnts, double const* startDeriv,
                                  double const* endDeriv, bool periodic, Arr<double[3]>* derivs);
