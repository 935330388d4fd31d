// Whether curves lie on surfaces, and whether two surfaces meet in a circle.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;
class GEdge;
class Surface;
class TessEpsCntrl;
struct EdgePnt;

// Within the vertex tolerance, and wherever the surface has an equation also beyond its envelope. The curve is bounded,
// unless it has a closed form with the surface. On failure the answer is false.
Err curveLiesOnSurface(GCurve const* curve, Surface const* surface, TessEpsCntrl const& tols, bool* liesOn);
// Lines and arcs on planes, cylinders and cones; ERR_NOT_APPLICABLE for others.
Err curveLiesOnSurfAnalytic(GCurve const* curve, Surface const* surface, TessEpsCntrl const& tols, bool* liesOn);

// Measures how far a curve, or else an edge and the polyline through its points, strays from the surface.
Err dbgCheckCurveSurfDist(GCurve const* curve, GEdge const* edge, Surface const* surface, TessEpsCntrl const* tols,
                          double* maxDist, double* maxPolylineDist, bool warn);

// Judged by the axes of the surfaces and by the traced points of their intersection.
bool intCrvIs3DArc(Surface const* s1, Surface const* s2, Arr<EdgePnt> const& pnts);
