// Integrals of forms along curves and along the loops of faces.
#pragma once

#include "basalt/Geometry.h"
#include "basalt/containers/Closure.h"

class GCurve;
class GEdge;

// t0 and t1 are normalised parameters when the flag says so. 0 on success, else the code of what failed.
int pathIntegral(crs::Closure2<double const*, double*, int> const& form, GCurve const& curve, bool normalized,
                 double t0, double t1, double* result);

// Straight from one place of a parameter plane to another, as one of so many pieces of a path. Where there are several, each has
// to be smooth.
int pathIntegral(crs::Closure2<double const*, double*, int> const& form, UV const& from, UV const& to, int numPieces,
                 double* result);

// Along the edge as it runs in the loop of the face on that side; in the face's parameter plane, or in space.
int pathIntegral(crs::Closure2<double const*, double*, int> const& form, GEdge const* edge, bool inParameterSpace,
                 double t0, double t1, int side, double* result);
