// What a face adds to the centroid of its body. Its area and its volume are members of Face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"

class Face;

// The volume between a point and a face, as Face::integrateVolume2Form gives it, and its moment about the point: the volume
// times the way to its centre.
Err integrateMoment(Face const& face, XYZ const& point, XYZ* moment, double* volume);
