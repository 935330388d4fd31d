// Quick answers about which curves of loops meet.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class CurveLoop;
class GCurve;

// Looks at the crossing nearest to the start of `a` and tells whether it lies on both curves. With preferWithinBounds a
// crossing of their continuations can't hide one that does.
bool curvesCrossNearStart(GCurve const& a, GCurve const& b, bool preferWithinBounds);

// A box for each curve. Curves whose boxes don't intersect don't meet under any tolerance set.
Arr<Outline> getMeetingBoxes(CurveLoop const& loop);
