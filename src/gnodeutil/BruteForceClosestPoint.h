// The nearest of many points of a curve or of a surface. Never fails on difficult geometry, but is only as exact as the points
// lie close.
#pragma once

#include "basalt/Codes.h"

class GCurve;
class Surface;

// 2 to 10000 places, both ends included. Of equally near ones the last wins.
Err bruteForceFindClosestPointOnCurve(GCurve const* curve, double const* pnt, int nSamples, double& param,
                                      double& dist);

// A grid of nSamples by nSamples, at least 3, over a box of parameters. Of equally near places the first wins.
Err bruteForceFindClosestPointOnSurface(Surface const* surf, double const* pnt, double const* uvCenter,
                                        double const* uvHalfSize, int nSamples, double& dist, double* uvOut);
