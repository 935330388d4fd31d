// The curves that surfaces of revolution and ruled surfaces are made of.
#pragma once

#include "basalt/Containers.h"

class GCurve;

// The form in which a surface keeps a profile: a Hermite spline rather than a NURBS curve, and bound where it can be, so
// that its ends are known. It doesn't rest at them. Null when the curve can't be copied.
Owner<GCurve> copyAsProfile(GCurve const& curve);
