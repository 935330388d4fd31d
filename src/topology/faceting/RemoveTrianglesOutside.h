// Clean-up after a triangulation that took points of two loops for one.
#pragma once

#include "basalt/Containers.h"

class Face;
class Triangulation;

// Triangles at such points may span a gap between the loops. Removes those whose middle lies outside the face, and goes on
// from their corners, which are counted from 1. All points are parameters of the face; those of its boundary are the ones
// that were given to the triangulation.
void removeTrianglesOutside(Face const& face, Triangulation const& triangulation, Arr<double[2]> const& uvs,
                            Arr<double[2]> const& boundary, Arr<int> const& pntsPerLoop, Arr<int[3]>& triangles);
