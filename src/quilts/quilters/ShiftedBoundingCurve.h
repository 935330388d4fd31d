// Copies of a curve with its ends moved.
#pragma once

#include "basalt/Containers.h"
#include "pictor/curves/GCurve.h"

// Scales and moves a copy of the curve so that its ends lie at the old ends plus `distance` times their shifts, of which one may
// be zero. The copy turns with the shifts about the line through its ends. After an error the result is of no use. Debug
// graphics may be null.
Err createShiftedBoundingCurve(GCurve const* curve, double const* startShift, double const* endShift, double distance,
                               Owner<GCurve>* result, OwnerArr<GNode>* debugGraphics);

// A point that stands out in the debug graphics of quilters.
void appendDebugPoint(OwnerArr<GNode>& debugGraphics, double const* pnt);
