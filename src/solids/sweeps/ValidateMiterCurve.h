// Whether mitre curves are what they should be, for debugging.
#pragma once

#include "basalt/Codes.h"

class GCurve;

// Lets general mitre curves be checked while they are made.
constexpr bool VALIDATE_MITER_CURVES = false;

// Whether 100 points of the curve are as far from the first path curve as from the second.
Err validateMiterCurve(GCurve const* c1, GCurve const* c2, GCurve const* miterCurve, bool* valid);
Err validateMiterPoint(GCurve const* c1, GCurve const* c2, double const* pnt, bool* valid);
