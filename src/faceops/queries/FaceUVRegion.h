// A face as polygons in its parameter plane.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;

// One closed polygon a loop, in the order of the loops. Edges that are straight in (u, v) give their ends alone. The
// polygons of a face with a turned normal are reversed.
Err computeFaceUVRegion(Face const* face, Arr<Arr<double[2]>>& region);
