// Estimates from samples of curves.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;

// The length of chord that keeps a polyline within the tolerance.
Err determineSamplingStepForPolyline(Arr<double[3]> const& points, double tol, double* step);

// Each side is a bound curve or, where that is null, a point.
Err approximateAverageDistanceBetweenCurves(GCurve const* c1, GCurve const* c2, double const* p1, double const* p2,
                                            double& average);
