// Sections of bodies as faces.
#pragma once

#include "basalt/Codes.h"

class CutWithPlaneOptions;
class Face;
class GeomGenerator;
class Geometry;
class Plane;

// Cuts the solid in place and puts a copy of the section, with that tag, into the target. A plane that misses the solid
// gives a null section. Each edge of the section gets the second number of the key under which the generator knows the
// face that was cut there; -1 without a generator or a key.
Err intersectPlaneWithGeometry(Geometry* geom, Geometry* target, GeomGenerator const* generator, Plane& plane,
                               int faceTag, Face** section, CutWithPlaneOptions const& options);
