// Where lines meet surfaces.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;

// The first hit of the unbounded line with the face's surface whose normal agrees with `towards`, or disagrees if flip is
// set. uv may be null. ERR_FAILURE: none.
Err findNearestSurfaceHit(double const pnt[3], double const dir[3], double hit[3], double* uv, Face const* face,
                          double const towards[3], bool flip);

// Appends the parameters at which a polyline meets a plane. A last point on the plane doesn't count.
void findPlaneCrossings(Arr<double[3]> const& pnts, double const planePnt[3], double const planeNormal[3],
                        Arr<double>& params);
