// Sets of intervals, also of a periodic parameter.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/Interval.h"

// Intervals that touch within tol meet.
bool intersectTwoIntervals(Interval const& a, Interval const& b, double tol, Interval* out = nullptr);
// Joins those that meet; the result is ascending.
void mergeIvls(Arr<Interval>* ivls, double tol, bool = false);
// How many periods to add to each so that together they span at most one; ERR_NOT_APPLICABLE when they can't.
Err normalizeIntervalsForPeriodicCoord(Arr<Interval> const& ivls, double period, Arr<int>* periodsToAdd);
void sortDoubleArr(Arr<double>& values);
