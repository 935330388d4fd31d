// Approximate intersections of edges and surfaces made exact.
#pragma once

#include "basalt/Codes.h"

class Edge;
class Surface;
struct EdgePnt;

// Moves the point of the edge, the surface's parameters and, if given, the edge parameter to one place in space.
// tangential is set unless the faces and the surface cross at clear angles. ERR_SINGULAR and ERR_OFF_CURVE: the edge
// touches the surface and there is no definite or no accurate point. After a failure the points may have changed.
Err refineEdgeSurfaceIntersection(Edge const* edge, Surface const* surface, EdgePnt* pnt, double* surfUV,
                                  double* param = nullptr, bool* tangential = nullptr);

// The exact intersection nearest to the surface's point at surfUV, for edges that are exact arcs; all others fail. The
// outputs may be null.
Err refineEdgeSurfaceIntersectionAnalytically(Edge const* edge, Surface const* surface, double const* surfUV,
                                              EdgePnt const* pnt, double* newSurfUV, double* newUV0, double* newUV1,
                                              double* param);
