// A closed loop of lines at a distance from a polygon.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class CurveLoop;
class GeomGenerator;

// Lines through the points, each moved sideways about the normal and then trimmed to its neighbours. Without a normal they stay
// where they are. A line is tagged with the number of its first point, or, given a generator, by the history keys that begin
// with the three numbers. Failure leaves `loops` empty.
Err makeOfsetCurveLoopFromPnts(OwnerArr<CurveLoop>& loops, Arr<XYZ> const& pnts, double offset, XYZ const* normal,
                               GeomGenerator* generator, int hist0, int hist1, int hist2);
