// The section of an open shell is open: it encloses nothing, but it may keep another plane from cutting the shell.
#pragma once

#include "basalt/Containers.h"

class Face;
class Geometry;
class Plane;

// A copy of the body without the open loops that come to the plane, nor the faces that have no others. It has the generator of
// the body, which doesn't know its faces. The map leads from these to the faces of the body.
//
// Null: there are no such loops, nothing else of the body lies beyond the plane, or the copy has failed.
Owner<Geometry> copyWithoutOpenSections(Geometry const& body, Plane const& plane,
                                        crs::Map<Face const*, Face const*>* copyToBody);
