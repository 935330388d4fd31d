// Solids of revolution.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/system/ElementId.h"

class CreateRevolvedSolidOptions;
class CurveLoop;
class Face;
class Geometry;

// Adds the solid that closed loops sweep about the z axis, which passes through the origin, from one angle to the other.
//
// The loops lie in the plane of x and z, outer ones counter-clockwise with x to the right and z up; otherwise the solid is
// inside out. Nowhere may x be negative: the solid would be wrong, mostly without an error. But lines that end within the
// vertex tolerance of the axis end on it.
//
// The geometry needs a generator. The side faces have sideFaceKey0 as the type of their history, such as ExtrusionOfCurve.
// Styles of -1 stay unset. A full turn, or one that is open by less than 1e-5, has no caps, both outputs are null, and
// auxFaceKey must not be 0. After a failure the faces made so far stay.
Err createRevolvedSolid(double const* origin, double const* xAxis, double const* yAxis, double const* zAxis,
                        OwnerArr<CurveLoop> const& loops, double startAngle, double endAngle, Geometry* geometry,
                        int auxFaceKey, int edgeKey, bool startCapWithoutKey, bool endCapWithoutKey, ElementId gStyleId,
                        ElementId renderStyleId, Face** startCap, Face** endCap,
                        CreateRevolvedSolidOptions const* options, int sideFaceKey0);
