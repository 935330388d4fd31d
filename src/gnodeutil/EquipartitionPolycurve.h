// Equal steps along a chain of curves.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;
struct PolycurveParam;

// Divides an interval of a chain into n pieces of one length, measured in the curves' own parameters: n + 1 places, with both
// ends. Bounds: two places, or null for the whole chain. An interval whose end lies before its start runs over the end of the
// chain and goes on from its first curve.
Err equipartitionPolycurveInParametricSpace(Arr<GCurve const*> const& curves, int n, Arr<PolycurveParam>* out,
                                            PolycurveParam const* bounds);
