// Places where a curve meets itself.
#pragma once

#include "basalt/containers/Arr.h"

class GCurve;

// Searches between two ascending raw parameters and appends both parameters of each place; without an array the first
// place ends the search. Ends that meet don't count.
bool findSelfIntersections(GCurve const& curve, double t0, double t1, Arr<double>* params);
