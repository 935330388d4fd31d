// A tiny radial move of all points, which breaks exact collinearity and cocircularity before a triangulation.
#pragma once

#include "basalt/Containers.h"

// Moves each point by 1e-7 towards a point slightly off the middle of the box, or back when `inverse` is set.
void applyNonLinearTrf(Arr<double[2]>& points, double const corners[2][2], bool inverse);

// True unless the closed sequence of points is a strictly convex polygon.
bool shouldApplyNonLinearTrf(Arr<double[2]> const& points);

// The corners of an unset envelope.
void getDefaultEnvelopeCorners(double corners[2][2]);
