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

// Edges are drawn by their chords, but what is hidden is tested on the faces themselves. Nearer than this to a chord, in
// the view, the two may differ. 0: all the lines are straight.
double getChordGap(OwnerArr<LineVHLR> const& lines, bool perspective);

double getPolylineLength(LineVHLR const& line);  // of the whole line, in the model
