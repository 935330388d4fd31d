// The frame from which profiles start along a path.
#pragma once

#include "basalt/Codes.h"

class Frame;
class GCurve;

// At a raw parameter: y is the curve's unit tangent, x and z span its normal plane. The same tangent always gives the same
// axes; a vanishing one fails.
Err getAdaptedFrame(GCurve const* curve, double t, Frame* frame);
