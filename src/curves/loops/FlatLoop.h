// Loops in a plane, but for the rounding of their coordinates.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class CurveLoop;

// A copy in the plane, where lines or arcs leave that by a trace: moved sideways, they would pass each other. The plane leads
// through the start of the loop. Null when nothing needs to change, or any curve leaves the plane for good.
Owner<CurveLoop> layFlat(CurveLoop const& loop, XYZ normal);
