// Splits a solid in two, the basic step of dividing a volume.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CutWithPlaneOptions;
class Face;
class Geometry;
class Plane;

// The geometry keeps one part, the other one is handed out. What its owner held before is deleted.
//
// status: 0 the geometry was split, 1 or -1 there was nothing to split. In the latter case, and after a failure, the
// geometry is as it was and the owner empty.

// Keeps the part on the side to which the plane's normal points. The cut faces of both parts may be asked for. The tag of
// the one that stays comes from the current generator.
Err MockVolDiv_splitGeometryWithPlaneInPlace(Geometry* geom, Owner<Geometry>& cutOff, int& status, Face** cutFace,
                                             Face** cutOffFace, Plane const& plane, CutWithPlaneOptions const& options);

// Keeps the part inside the cutter. 1: that is all of it, -1: there is none.
Err MockVolDiv_splitGeometryWithSolidInPlace(Geometry const* cutter, Geometry* geom, Owner<Geometry>& outside,
                                             int& status);
