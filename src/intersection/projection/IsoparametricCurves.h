// Services on isolines: one parameter of a surface varies over a range, the other stays.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;
class Surface;

// A spline through the points of the isoline, each moved by the distance along the surface normal. Its parameter is that of
// the surface; the range may be given in either order. Null after a failure; ERR_SINGULAR: the spline can't be fitted.
Owner<GCurve> createOffsetIsolineCurve(Surface const* surface, bool firstParamVaries, double fixedValue,
                                       double const* range, double offsetDist, Err* err = nullptr);

// Whether the normal, along the isoline, turns from one side of a plane square to the direction to the other.
Err isSurfNormAlongIsolineOrthogonalToDir(double const* dir, Surface const* surface, int varyingIndex, double start,
                                          double end, double fixedValue, bool* isOrthogonal);
