// Cone faces that wind around the axis, divided.
#pragma once

#include "basalt/Codes.h"

class Edge;
class Face;
class Geometry;

// Cuts the sector behind one edge of the face's only loop out of the face, along the rulings from its ends to the apex. An
// edge with another face behind it goes to the new face, else it stays and the rest of the loop goes.
//
// A failure leaves what was changed before it.
Err splitPeriodicFace(Geometry* geom, Face* face, Edge* gapEdge);
