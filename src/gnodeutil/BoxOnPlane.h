// What a box along the axes looks like on a plane: where the plane cuts it, and its shadow.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Plane;

// Boxes are the lowest and the highest corner. Polygons run counter-clockwise about the plane's normal and don't repeat
// their first point.

// The section of the box. Empty when the plane misses it, and no more than the point or two of a corner or an edge that it
// touches. A plane along two axes may pass the box by the tolerance, which is at least 1e-9.
Err mockFindPlaneBoxIntersection(Plane const* plane, double const (*box)[3], Arr<double[3]>& polygon, double tol);

// The outline of the box projected at right angles onto the plane.
Err projectBoxToPlane(Plane const* plane, double (*box)[3], Arr<double[3]>& outline);
