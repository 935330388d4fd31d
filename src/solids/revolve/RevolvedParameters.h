// Where the points of a revolved profile lie on the surface that it sweeps.
//
// The angle theta is measured from the profile, t is the profile's own parameter. A plane has its origin on the axis and
// the frame's x and y directions, a cylinder the parameters (theta, height over the frame's origin), every other surface
// (theta, t).
#pragma once

#include "surfaces/revolved/SurfRev.h"

// Revolutions of more than this close on themselves.
constexpr double FULL_TURN_BOUND = 6.28318530617958;
// createRevolvedSolid closes them too if they are open by less than this, as angles with few digits are.
constexpr double ALMOST_FULL_TURN = TWO_PI - 1e-5;

// Whether a face on the plane or the cylinder must be flipped to look where one on a SurfRev of the same profile looks.
// xAxis points from the axis to the profile.
bool flipRevolveNorm(double const* axis, double const* xAxis, SurfRev::SurfRevGeomType kind, GCurve const* curve);

// Turns (theta, t) into the parameters of the surface.
void profileParamToRevolvedUV(double const* axis, double const* origin, SurfRev::SurfRevGeomType kind,
                              GCurve const* curve, double* uv);

// The same profile point, turned by a further angle. Both arrays may be one.
void rotateRevolvedUV(SurfRev::SurfRevGeomType kind, double angle, double const* uv, double* out);
