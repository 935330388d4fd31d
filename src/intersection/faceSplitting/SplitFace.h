// A face cut into a grid of pieces along lines of its own parameters.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class Geometry;

// Cuts the face at the values of u, then each band at the values of v, in the order given, which should ascend or descend.
// The surface of a ruled or revolved piece is trimmed to it, and a ruled piece may become a new face for that. A cut that
// fails ends those of its band: the pieces made so far stay, and the last such error is returned.
//   getNextId: gives the numbers in the keys of new faces and edges, another one on each call
Err splitFace(Geometry* pGeom, Face* pFace, Arr<double> (&params)[2], int (*getNextId)());
