// Polylines thinned to the points that carry their shape.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

// The indices of the points that stay, in increasing order; the first and the last point always do. Closed paths list each
// point once.
//
// In the parameter plane the tolerance is compared with the SQUARE of a point's distance from its chord, in space with the
// distance itself.
Arr<int> simplifyPath(Arr<UV> const& points, double tolerance);
Arr<int> simplifyPath3D(Arr<XYZ> const& points, double tolerance);
Arr<int> simplifyClosedPath(Arr<UV> const& points, double tolerance);
Arr<int> simplifyClosedPath3D(Arr<XYZ> const& points, double tolerance);

// The part from one index to another. With last < first it runs past the end of a closed path and on from its start.
Arr<int> simplifyRange(Arr<UV> const& points, int first, int last, double tolerance);
Arr<int> simplifyRange(Arr<XYZ> const& points, int first, int last, double tolerance);

// The point between the two that lies farthest from their chord, -1 when none lies farther than the tolerance. On a part
// that runs past the end, the indices go on counting there.
int findDominantPoint(Arr<UV> const& points, int first, int last, double tolerance);
int findDominantPoint(Arr<XYZ> const& points, int first, int last, double tolerance);
