// Profiles that turn all the way round.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/system/ElementId.h"

class CreateRevolvedSolidOptions;
class CurveLoop;
class Geometry;

// Every curve sweeps a closed band of two half faces; there are no caps. The bands begin at the smaller angle. auxFaceKey
// tells the two halves apart in the history, by its sign, and must not be 0. Styles of -1 stay unset.
Err createFullTurnRevolvedFaces(double const* origin, double const* xAxis, double const* yAxis, double const* zAxis,
                                OwnerArr<CurveLoop> const& loops, double startAngle, double endAngle,
                                Geometry* geometry, int auxFaceKey, int edgeKey, ElementId gStyleId,
                                ElementId renderStyleId, CreateRevolvedSolidOptions const* options, int sideFaceKey0);
