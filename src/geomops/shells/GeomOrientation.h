// Which way the faces of a closed geometry point.
#pragma once

#include "basalt/Codes.h"

class Face;
class Geometry;

// pointsOut: the normals point out of the enclosed volume, as those of a solid do.
Err computeGeomOrientation(Geometry const* geom, bool* pointsOut);

// The face at which computeGeomOrientation aims its ray, and a point inside it.
Err chooseSampleFaceForComputeGeomOrientation(Geometry const* geom, Face const** face, double pnt[3], double uv[2]);
