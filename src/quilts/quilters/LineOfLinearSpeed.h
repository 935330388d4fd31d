// A straight curve that speeds up or slows down evenly.
#pragma once

#include "basalt/Containers.h"
#include "pictor/curves/GCurve.h"

// The segment from p0 to p1 over the parameters 0 to 1. Its speed changes linearly; ratio: the speed at p0 by that at p1. Empty
// after an error.
Err makeLineCurveWithLinearFirstDerivative(double const* p0, double const* p1, double ratio, Owner<GCurve>& curve);
