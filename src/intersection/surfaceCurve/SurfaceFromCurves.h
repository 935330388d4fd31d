// The simplest surface that a line and another curve span.
#pragma once

#include "basalt/Containers.h"

class GCurve;
class Surface;

// Two lines span a plane; a line and a circle or helix about its direction a cylinder; a line and any other curve the ruled
// surface that the curve sweeps along the line. Only the direction of the line counts, not its place. Empty: there is none.
// The envelope holds what one curve sweeps along the other; both have to be bounded.
Owner<Surface> createSurfaceFromCurves(GCurve const* c1, GCurve const* c2, bool setEnvelope,
                                       bool allowPlaneOfLineAndArc);

// A plane of two perpendicular lines or a cylinder of a circle and a line, such that u follows the first curve's parameter
// and v the second's.
Owner<Surface> createSurfaceFromCurvesWithSameParams(GCurve const* c1, GCurve const* c2);
