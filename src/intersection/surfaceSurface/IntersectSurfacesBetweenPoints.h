// The curve in which two surfaces meet, from one point of it to another.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;
class Surface;
class TessEpsCntrl;
struct EdgePnt;

// startDir: the curve's derivative at the start in each surface's parameters, when the sense matters. One of pnts and
// curve at least is given, and isArc only with pnts. Asked for together, they are both found only where the curve is an exact
// one: pnts stays empty beside a spline.
Err intersectSurfacesBetweenPoints(Surface const* s1, Surface const* s2, EdgePnt const& start,
                                   double const (*startDir)[2], EdgePnt const& end, TessEpsCntrl const& tol,
                                   Arr<EdgePnt>* pnts, bool* isArc = nullptr, Owner<GCurve>* curve = nullptr);
