// Clean-up after a triangulation that took points of two loops for one.
#pragma once

#include "basalt/Containers.h"

class Face;
class Triangulation;

// Triangles at such points may span a gap between the loops. Removes those whose middle lies outside the face, and goes on
// from their corners. The points are parameters of the face, those of its loops first, and the corners are counted from 1.
bool removeTrianglesOutside(Face const& face, Triangulation const& triangulation, Arr<double[2]> const& uvs,
                            Arr<int> const& pntsPerLoop, Arr<int[3]>& triangles);
