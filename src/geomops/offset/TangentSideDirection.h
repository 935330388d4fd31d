// Side faces of an extruded shell where the extrusion runs along the shell itself.
#pragma once

#include "basalt/Geometry.h"

class Edge;
class Face;

// The unit vector along which the side face is to leave the edge. False: the offset of the extruded shell itself will do, or
// no better side face would hold the edge after that offset too, within the tolerance.
bool findTangentSideDirection(Edge const* edge, Face const* face, XYZ const& offset, double tol, XYZ* sideDir);

// Turns the new side face if it looks the wrong way along its edge.
void orientTangentSide(Edge const* edge, Face const* face, Face* sideFace);
