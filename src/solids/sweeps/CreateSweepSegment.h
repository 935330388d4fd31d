// The piece of a swept solid that belongs to one curve of the path.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/system/ElementId.h"

class CreateSweptSolidOptions;
class CurveLoop;
class Face;
class GCurve;
class Geometry;
class Transport;

// Adds the solid that closed loops sweep along any path curve but a line.
//
// The loops lie in the plane across the start of the path, outer ones counter-clockwise seen along the path; otherwise the
// solid is inside out. extendedPathParams: null, or a range that contains the path's. Styles of -1 stay unset. A full circle
// whose transport turns about its axis has no caps: both outputs, which may be null, then receive null. ERR_SINGULAR: a side
// face would fold. After a failure the faces made so far stay.
Err createSweepSegment(OwnerArr<CurveLoop> const& loops, Transport const* transport, GCurve const* pathCurve,
                       double const* extendedPathParams, Geometry* geometry, Face** startCap, Face** endCap,
                       int faceKey, int edgeKey, ElementId gStyleId, ElementId renderStyleId,
                       CreateSweptSolidOptions const* options);
