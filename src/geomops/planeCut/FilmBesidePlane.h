// Where corners were rounded, the face of a wall may lie beside the plane that is meant to be its own.
#pragma once

#include "basalt/Containers.h"

class Geometry;
class Plane;

// The plane of the largest planar face that is all but in the given one, whose normal points the same way. A cut at the given plane
// would leave films. Null: there is no such face, as in nearly all cuts.
Owner<Plane> findPlaneOfFilm(Geometry const& body, Plane const& plane);
