// Solids and open shells of revolution, made curve by curve.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/system/ElementId.h"

class CreateRevolvedSolidOptions;
class CurveLoop;
class Face;
class Geometry;

// As createRevolvedSolid, but loops of either sense give a solid that looks outwards, and they need not be planar. If one
// of them is open, the ends stay open. The styles reach full turns alone: other faces and edges take that of their curve.
Err createRevolvedSolidOrShell(double const* origin, double const* xAxis, double const* yAxis, double const* zAxis,
                               OwnerArr<CurveLoop> const& loops, double startAngle, double endAngle, Geometry* geometry,
                               int auxFaceKey, int edgeKey, bool startCapWithoutKey, bool endCapWithoutKey,
                               ElementId gStyleId, ElementId renderStyleId, Face** startCap, Face** endCap,
                               CreateRevolvedSolidOptions const* options);
