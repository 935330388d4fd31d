// Stretches of lines, as points.
#pragma once

#include "VHLR/quadtree/lines/LineVHLR.h"

// Where a stretch lies on its line: on segments i0 and i1, counted from 0, at the fractions f0 and f1 of them.
struct LineRange {
  int i0, i1;
  double f0, f1;
};
// The points at both parameters and those of the line between them, in model coordinates: i1 - i0 + 2 points.
LineRange getPointsInRange(LineVHLR const& line, Arr<double[3]>& pnts, double t0, double t1);

double getPolylineLength(LineVHLR const& line);  // of the whole line, in the model
