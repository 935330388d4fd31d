// Single faces of revolution.
#pragma once

#include "basalt/Codes.h"

class CreateRevolvedSolidOptions;
class Face;
class FaceHist;
class GCurve;
class Geometry;

// The face that the profile sweeps about the z axis, which passes through the origin; the profile stands on the side of
// the x axis. A full turn gives two faces, and *result the second. Without a history the face has no tag.
Err createRevolvedFace(Geometry* geometry, GCurve const* profile, double const* origin, double const* xAxis,
                       double const* yAxis, double const* zAxis, double startAngle, double endAngle,
                       FaceHist const* faceHist, int edgeKey, bool twoSided, Face** result = nullptr,
                       CreateRevolvedSolidOptions const* options = nullptr);
