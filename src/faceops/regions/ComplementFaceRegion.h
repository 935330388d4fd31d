// What the regions of a face leave of it.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class Geometry;

// Makes one face of all that no region of the face covers. It belongs to the caller and shares the edges of the regions that
// it borders on; new edges are the geometry's. Empty, and a success, when nothing is left.
Err createComplementFaceRegion(Geometry* geometry, Face* face, Owner<Face>& complement);
