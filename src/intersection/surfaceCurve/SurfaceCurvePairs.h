// What two hits of a curve on a surface amount to when they lie near each other: one point, two, or a place where they touch.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;
class Surface;
class TessEpsCntrl;

// Entry i of each array belongs to one hit; params and uvs may be null. Status 0: apart in space; 1: one place that the curve
// or the surface comes to twice; 2: one hit told twice.
Err curveSurfIntersectionPointsAreDuplicates(GCurve const* curve, Surface const* surface, Arr<double[3]> const* points,
                                             Arr<double> const* params, Arr<double[2]> const* uvs, bool normalized,
                                             int i, int j, TessEpsCntrl const& tols, int* status);

// Whether hits i0 and i1 = i0 + 1 are the two sides of a place where the curve touches the surface, and that place.
Err curveSurfIntersectionIsANearTangency(GCurve const* curve, Surface const* surface, Arr<double[3]> const* points,
                                         Arr<double> const* params, Arr<double[2]> const* uvs, bool normalized, int i0,
                                         int i1, TessEpsCntrl const& tols, bool* isNearTangency, double* mergedPoint,
                                         double* mergedParam, double* mergedUV);
