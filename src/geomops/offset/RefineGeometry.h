// Vertices and edges follow the faces that have moved.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class Geometry;

// Null facesToRefine: those that were moved, or all active faces when there is none. The result is validated as a solid when
// a vertex had to be split, or with validate, which also wants material behind the moved faces. A failure leaves the geometry
// partly refined.
Err refineGeometry(Geometry* geom, Arr<Face*> const* facesToRefine, Arr<Face*> const* movedFaces, bool validate);
