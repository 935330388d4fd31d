// Lists of the coordinates of grid lines.
#pragma once

#include "basalt/Containers.h"

// Sorts the list and drops each value that is closer than the tolerance, at least 1e-9, to the one before it: a chain of
// close values leaves its lowest.
void sortAndMergeCoordinates(Arr<double>* list, double tol);

// The index of the closest value, the first of equally close ones; -1 for an empty list.
int findClosestCoordinate(double value, Arr<double> const& list);
