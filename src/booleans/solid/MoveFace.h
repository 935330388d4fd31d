// For faces that move by a trace.
#pragma once

#include "surfaces/Surface.h"

class Face;

// Gives the face the same surface at another place. The parameters of its edges stay good, but for the trace.
void moveFace(Face* face, Owner<Surface> surface);
