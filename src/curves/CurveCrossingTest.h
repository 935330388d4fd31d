// Whether two curves of a loop cross.
#pragma once

class GCurve;

// Looks at the crossing nearest to the start of `a` and tells whether it lies on both curves. With preferWithinBounds a
// crossing of their continuations can't hide one that does.
bool curvesCrossNearStart(GCurve const& a, GCurve const& b, bool preferWithinBounds);
