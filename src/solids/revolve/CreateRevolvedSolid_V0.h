// Solids of revolution as documents of the first version have them.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/system/ElementId.h"

class CurveLoop;
class Geometry;

// As createRevolvedSolid, but all side faces lie on general surfaces of revolution, also those of curves on the axis. A
// full turn consists of two solids of half a turn and needs -1 for both keys.
Err createRevolvedSolid_V0(double const* origin, double const* xAxis, double const* yAxis, double const* zAxis,
                           OwnerArr<CurveLoop> const& loops, double startAngle, double endAngle, Geometry* geometry,
                           int auxFaceKey, int edgeKey, bool startCapWithoutKey, bool endCapWithoutKey,
                           ElementId gStyleId);
