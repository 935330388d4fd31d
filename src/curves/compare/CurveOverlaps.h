// Where curves run along each other.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class GCurve;

// The stretches that two bound curves share; entry i of both arrays is one of them.
Err findCurveOverlaps(GCurve const* curve1, GCurve const* curve2, double tol, bool normalized, Arr<Interval>* overlaps1,
                      Arr<Interval>* overlaps2);

// Whether two lines, circles, ellipses or helices run along each other, by what defines them. Seen along viewDir when
// that is given. Reversed: in opposite senses.
bool curvesOverlap(GCurve const* c1, GCurve const* c2, double const* viewDir, bool* reversed, double tol);
