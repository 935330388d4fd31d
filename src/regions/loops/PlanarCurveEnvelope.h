// The box of a curve in a plane.
#pragma once

#include "basalt/Codes.h"

class Envelope;
class GCurve;
class Plane;

// In the plane's (u, v). ERR_NOT_PLANAR: the curve isn't parallel to the plane; the envelope is that of its shadow.
Err computePlanarCurveEnvelope(GCurve const* curve, Envelope& envelope, Plane const* plane);
