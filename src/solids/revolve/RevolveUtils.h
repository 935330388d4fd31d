// The surfaces that profiles sweep when they turn about an axis.
#pragma once

#include "solids/revolve/CreateRevolvedSolidOptions.h"
#include "surfaces/revolved/SurfRev.h"

class CreateSweptSolidOptions;

// The surface that the profile sweeps about the frame's z axis, the caller's: a plane, a cylinder, or a SurfRev for all
// others, cones too. Null: none, and err is set. With setEnvelope it is bounded, but for a plane, by the two ascending
// angles.
Surface* createRevolvedSurface(Frame const& frame, GCurve const* profile, TessEpsCntrl const& tols, bool setEnvelope,
                               double const* angles, SurfRev::SurfRevGeomType* kind = nullptr,
                               CreateRevolvedSolidOptions const* options = nullptr, Err* err = nullptr);

// The axis is a unit vector.
SurfRev::SurfRevGeomType getRevolvedSurfaceType(double const* origin, double const* axis, GCurve const* profile,
                                                TessEpsCntrl const& tols);

// z is the axis, and x points from it to the profile's middle.
Err computeFrameForSurfRev(XYZ const& origin, XYZ const& axisDir, GCurve const& profile, Frame* frame);

CreateRevolvedSolidOptions makeCreateRevolvedSolidOptions(CreateSweptSolidOptions const* options);
