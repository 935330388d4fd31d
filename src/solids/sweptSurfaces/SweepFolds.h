// Where swept surfaces fold over themselves.
#pragma once

#include "basalt/Codes.h"

class CreateSweptSolidOptions;
class GCurve;

// ERR_SINGULAR: a point at this offset from the path's point lies beyond the path's centre of curvature. Options with a
// singularity check level below 2 turn the check off.
Err checkForFold(GCurve const& path, double pathParam, double const* offset, CreateSweptSolidOptions const* options);
