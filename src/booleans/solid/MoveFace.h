// For faces that move by a trace.
#pragma once

#include "surfaces/Surface.h"

class Face;
class Plane;

// Gives the face the same surface at another place. The parameters of its edges stay good, but for the trace.
void moveFace(Face* face, Owner<Surface> surface);

// For a planar face, whose plane lies nearly there.
void moveIntoPlane(Face* face, Plane const& target);
