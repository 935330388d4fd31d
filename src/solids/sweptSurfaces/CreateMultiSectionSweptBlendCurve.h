// Curves through points of several sections along a path.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;
class SplineApproximatorHelper;
class TessEpsCntrl;
class Transport;

// The point keeps to the travelling frame, in which its place changes smoothly from section to section. At least two
// sections with ascending path parameters; extendedPathParams, unless null, is a longer range for the result. With
// `interpolate` a spline is laid through the points at the interpolation parameters instead of being refined. What the
// output held is deleted in any case.
Err createMultiSectionSweptBlendCurve(GCurve const* path, double const* extendedPathParams,
                                      Arr<double> const& sectionParams, Arr<double[3]> const& sectionPnts,
                                      Transport const& transport, TessEpsCntrl const& tols, Owner<GCurve>* result,
                                      bool interpolate = false, Arr<double> const* interpolationParams = nullptr);

// The spline through the function's points at these parameters.
Err createHermiteCurveByInterpolation(SplineApproximatorHelper& approximator, Arr<double> const& params,
                                      Owner<GCurve>* result);
