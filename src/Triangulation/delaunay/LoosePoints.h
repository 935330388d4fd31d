// Points that belong to no closed chain of segments: those of open lines and single ones.
#pragma once

#include "basalt/containers/Arr.h"

// Moves loose points to others that are closer than the tolerance. Returns whether there are any.
bool joinLoosePoints(Arr<double[2]>& points, Arr<int[2]> const& segments, double tol);
