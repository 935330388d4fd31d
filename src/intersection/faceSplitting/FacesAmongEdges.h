// Faces made of the regions into which edges divide a face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/edgeEditing/VertexInfo2d.h"

class Face;
class Geometry;

// Makes a face of each closed walk along the edges, with the walk as its only loop: a hole becomes a face of its own. The
// edges are those of the boundary and those that have the face on both sides, split at the vertices, whose records name
// every end and are put into their order around the vertex. The face is left without loops.
Err makeFacesAmongEdges(Geometry* geom, Face* face, Arr<VertexInfo2d>& vertices);
