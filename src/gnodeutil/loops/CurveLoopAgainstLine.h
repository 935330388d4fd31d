// Which stretch of a line in the plane of a loop of curves the loop occupies.
#pragma once

#include <utility>

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class GLine;

// The line goes on beyond its bounds. The range, in its parameter, runs from the first to the last place on the loop, and is
// (5e29, -5e29) when there is none. After a failure both outputs stand as far as they had got.
Err mockIntersectCurveLoopAndRayInPlane(CurveLoop const* loop, GLine const* line, bool& intersects,
                                        std::pair<double, double>* range = nullptr);
// The same for several loops as one.
Err mockIntersectCurveLoopsAndRayInPlane(OwnerArr<CurveLoop> const& loops, GLine const* line, bool& intersects,
                                         std::pair<double, double>* range = nullptr);
