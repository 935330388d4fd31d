// Normals along bent curves.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/Owner.h"

class GCurve;
class GeometryBender;
class LinearInterpolationOfNormals;

// Turns normals along a curve with the cross-sections, for the curve's bent image, whose parameters they get. After a
// failure the output is as before.
Err bendLinearInterpolationOfNormals(GeometryBender const& bender, GCurve const& origCurve, GCurve const& bentCurve,
                                     LinearInterpolationOfNormals const& normals,
                                     Owner<LinearInterpolationOfNormals>& bentNormals);
