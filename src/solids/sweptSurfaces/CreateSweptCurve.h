// Curves that a point sweeps along a path.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/Owner.h"

class GCurve;
class TessEpsCntrl;
class Transport;

// The point is given where the path has the parameter sweptPntParam, and travels over the range sweepParams; null: over the
// whole of a bounded path. All parameters are raw ones of the path. ERR_SINGULAR: the curve would fold, cross itself or run
// against the path. What the output held is deleted in any case.
Err createSweptCurve(GCurve const* pPathCurve, double const* sweptPnt, double sweptPntParam, double const* sweepParams,
                     Transport const* transport, TessEpsCntrl const* tessEpsCntrl, Owner<GCurve>* poSweptCurve);
