// Bodies whose upper edges are in pieces, for both ways to sew.
#pragma once

#include <functional>

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class Geometry;

// One of the ways, with its target faces. newFaces may be null.
using SewFunction = std::function<Err(Geometry* geom, crs::Set<Face*> const& facesToReplace, Arr<Face*>* newFaces)>;

// Where sewing fails or leaves the body alone, the pieces of one edge of the faces to replace are merged first, if that gives
// a sound body.
Err sewWithMergedEdgesIfNeeded(Geometry* geom, crs::Set<Face*> const& facesToReplace, Arr<Face*>* newFaces,
                               SewFunction const& sew);
