// Where the faces of a vertex meet after some of them have moved.
#pragma once

#include <unordered_set>

#include "basalt/Codes.h"
#include "basalt/geometry/UV.h"
#include "basalt/geometry/XYZ.h"

class Face;
class Geometry;
struct OffsetVertices;

// Acceptance of a point as the vertex or as a point of an edge, of all faces around.
double getOffsetVertexTol();

// Whether these parameters name the point, and it is a pole. A projection may end beside one that lies beyond the end of a
// spline's profile.
bool isPoleAt(Face const& face, UV const& uv, XYZ const& pnt);

// Finds the vertex anew on each of its faces, first along the edges between faces that haven't moved. One that has no common
// point is split, which adds edges and vertices, and sets wasSplit.
Err refineOffsetVertex(OffsetVertices* vertices, int vertex, std::unordered_set<Face const*> const& movedFaces,
                       Geometry* geom, bool* wasSplit);
