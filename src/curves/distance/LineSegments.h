// Nearest points of straight stretches in space.
#pragma once

#include "basalt/Codes.h"

class GLine;

// Takes the nearest points t1 and t2 of the infinite lines to the nearest ones within the bounds that count.
Err closestPointsOnNonParallelLines(GLine const* line1, GLine const* line2, bool bounded1, bool bounded2, double t1,
                                    double t2, double* u1, double* u2, double* dist = nullptr);

// Fractions of the segments a0 a1 and b0 b1, and the distance there. Parallel ones give an end of their common stretch.
double findNearestOnSegments(double const* a0, double const* a1, double const* b0, double const* b1,
                             double fractions[2]);
