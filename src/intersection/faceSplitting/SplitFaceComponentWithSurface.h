// Faces split by a surface near one point.
#pragma once

#include "basalt/Codes.h"

class Edge;
class Face;
class Geometry;
class Surface;

// Splits the face, which becomes the first piece. With nearestComponentOnly only the cut nearest to the point is made, and
// other components of the face are deleted.
Err splitFaceComponentWithSurface(Geometry* geom, Face* face, Surface const& surface, Face** newFaces,
                                  bool nearestComponentOnly, double const* pnt);

// Whether two points are one vertex of the face's loop or lie on one edge. A point counts as the vertex when its edge meets
// the other one there.
void isTopologicallyEquivalent(Face const* face, Edge const* edge1, double const* uv1, Edge const* edge2,
                               double const* uv2, double tol, bool* result);
