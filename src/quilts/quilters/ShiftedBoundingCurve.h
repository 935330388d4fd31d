// Copies of a curve with its ends moved.
#pragma once

#include "basalt/Containers.h"
#include "pictor/curves/GCurve.h"

// Scales and moves a copy of the curve so that its ends lie at the old ends plus `distance` times their shifts, of which one may
// be zero. The copy turns with the shifts about the line through its ends. After an error the result is of no use. Debug
// graphics may be null.
Err createShiftedBoundingCurve(GCurve const* curve, double const* startShift, double const* endShift, double distance,
                               Owner<GCurve>* result, OwnerArr<GNode>* debugGraphics);

// A copy that keeps one end while the other moves to the target: scaled, then turned the shortest way.
Err turnAboutEnd(GCurve const& curve, int fixedEnd, XYZ const& target, Owner<GCurve>& turned);

// The directions that fix how a curve lies: from its start to its end, and another one that tells the turn about that line.
struct CurveDirs {
  XYZ chord, second;
};
Err copyAndScale(GCurve const& curve, double scale, Owner<GCurve>& scaled);
// Moves the curve as it is, so that it starts at a new place and lies as `target` says.
Err moveToDirs(GCurve& curve, CurveDirs const& source, XYZ const& newStart, CurveDirs const& target);

// A point that stands out in the debug graphics of quilters.
void appendDebugPoint(OwnerArr<GNode>& debugGraphics, double const* pnt);
