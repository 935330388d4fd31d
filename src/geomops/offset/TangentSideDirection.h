// Side faces of an extruded shell where the extrusion runs along the shell itself.
#pragma once

#include "basalt/Geometry.h"

class Edge;
class Face;

// The unit vector along which the side face is to leave the edge. False: the extrusion direction itself will do, or there is
// no better one.
bool findTangentSideDirection(Edge const* edge, Face const* face, XYZ const& extrusionDir, XYZ* sideDir);

// Turns the new side face if it looks the wrong way along its edge.
void orientTangentSide(Edge const* edge, Face const* face, Face* sideFace);
