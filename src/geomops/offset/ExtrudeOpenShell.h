// Solids between an open shell and its translated copy.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class Geometry;

// Turns the shell into a solid: its faces become the bottom, a copy the top, and each edge of its boundary gets a side face.
//
// faceMap: receives the top face of each face of the shell; may be null. adjustTangentSides: where the direction runs along
// the shell, the side face lies across it if it can hold its top edge then. sideFaceHistKey: the last number in the
// histories of the side faces. ERR_BAD_ARGUMENTS: the shell can't be extruded that way, and keeps its faces.
Err extrudeOpenShell(double const* extrusionDir, double distance, Geometry* geom, crs::Map<Face const*, Face*>* faceMap,
                     bool adjustTangentSides, int sideFaceHistKey);
