// Faces that an operation moved, put into a geometry where the faces around them have changed meanwhile.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class Geometry;
class Trf;

// Copies the faces of the input with these tags into the result, moved by the transform, and joins them to the faces there.
//
// replacementFaces: for the tag of an input face beside the moved ones, the face of the result that takes its place. Its
// surface must be where the transform takes that of the input face. historyIndex: the last number in the keys of new faces
// and edges.
//
// ERR_BAD_ARGUMENTS, also for mirrors, or ERR_NOT_APPLICABLE, where the moved faces don't fit in: nothing has changed.
// ERR_FAILURE may leave new faces and edges behind.
Err simulateGeomOp(Geometry const* input, crs::Set<int> const& movedTags, crs::Map<int, Face*> const& replacementFaces,
                   Trf const& transform, int historyIndex, Geometry* result);
