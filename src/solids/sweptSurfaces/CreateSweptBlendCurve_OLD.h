// The first version of curves between two points along a path: the sides of createSweptBlendSurface_OLD.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/Owner.h"

class GCurve;
class TessEpsCntrl;
class Transport;

// points: one in the profile plane at the path's start and one in that at its end. The curve runs from the first to the
// second, exactly along a line or an arc where it can. extendedPathParams, unless null, contain the range of the path, and
// the curve is looked for over all of them. ERR_SINGULAR: it would fold or cross itself. What the output held is deleted in
// any case.
Err createSweptBlendCurve_OLD(GCurve const* path, double const* extendedPathParams, double const (*points)[3],
                              Transport const& transport, TessEpsCntrl const& tols, Owner<GCurve>* result);
