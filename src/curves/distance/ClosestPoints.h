// The closest points of two curves.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;
class GLine;

// One entry a closest pair in each array given. keepAllMinima: also pairs farther apart than the closest, and those where
// the distance is greatest. ERR_PARALLEL: infinitely many pairs; ERR_SINGULAR: part of the curves is equally near.
Err closestPointsOnCurves(GCurve const* curve1, GCurve const* curve2, bool withinBounds1, bool withinBounds2,
                          bool normalized1, bool normalized2, Arr<double>* params1, Arr<double>* params2,
                          Arr<double[3]>* points1 = nullptr, Arr<double[3]>* points2 = nullptr,
                          Arr<double>* distances = nullptr, bool keepAllMinima = false);

// Parallel lines: ERR_PARALLEL with one pair of many, unless one segment lies behind the other.
Err closestPointsOnLines(GLine const* line1, GLine const* line2, bool withinBounds1, bool withinBounds2,
                         bool normalized1, bool normalized2, double* param1, double* param2, double* point1 = nullptr,
                         double* point2 = nullptr, double* distance = nullptr);

// param1 and param2 carry the start in and the result out; ERR_LEFT_WINDOW: the solution left a window.
Err refineCurveClosestPoints(GCurve const* curve1, GCurve const* curve2, double const* window1, double const* window2,
                             double* param1, double* param2, double* point1 = nullptr, double* point2 = nullptr,
                             double* distance = nullptr, bool* singular = nullptr);
