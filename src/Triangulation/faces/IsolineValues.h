// Where the isolines of strips lie: through each point at which the boundary turns back, and in steps between these.
#pragma once

#include "Triangulation/faces/LoopPolygon.h"

// The coordinates d, 0 for u, at which the polygon turns back, one for several close together; in no order.
Arr<double> collectTurningValues(LoopPolygon const& polygon, int d);
// Keeps the values in ascending order. A new one replaces an old one nearby.
void insertSortedWithTolerance(double value, Arr<double>* values);
// From each turning value upwards in steps, which stop short of the next one.
Arr<double> makeIsolineValues(Arr<double> const& turningValues, double step);
