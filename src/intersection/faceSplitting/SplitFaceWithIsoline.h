// Faces cut along lines of their own parameters.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class Face;
class FaceSurfXSeg;
class TessEpsCntrl;

// The pieces of the line u = value (direction 0) or v = value (direction 1) inside the face, along the line. Both sides of
// their points hold (u, v) on the face. The isoline is a temporary edge, which the pieces refer to.
Err getXSegsFromIsoline(Face const* face, int direction, double value, TessEpsCntrl const& tols, Owner<Edge>& isoline,
                        Arr<FaceSurfXSeg>* segments);
