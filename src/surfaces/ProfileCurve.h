// The curves that surfaces of revolution and ruled surfaces are made of.
#pragma once

#include "basalt/Containers.h"

class GCurve;

// The form in which a surface keeps a profile: a Hermite spline rather than a NURBS curve, and bound where it can be, so
// that its ends are known. A NURBS curve that rests at an end gets a trace of speed there. Null when the curve can't be
// copied.
Owner<GCurve> copyAsProfile(GCurve const& curve);
