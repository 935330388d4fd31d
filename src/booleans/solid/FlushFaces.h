// Faces of two bodies that were meant to lie on one surface, but lean against each other, or are apart, by a trace.
#pragma once

#include "basalt/Containers.h"
#include "basalt/geometry/XYZ.h"

class Face;
class Plane;
struct VertexInfo;

// Whether both are planar, and parallel to within a tenth of a degree, and their planes stay within the tolerance of each other as
// far as both faces reach. lookTheSameWay: whether their normals do.
bool areFacesNearlyFlush(Face const* first, Face const* second, double tol, bool* lookTheSameWay);

// Whether both are extruded along one line, and stay within the tolerance of each other as far as both reach across it. So do the
// side of a wall along a spline and that of its plaster: each offset of a spline is approximated for itself. commonVertices: the
// places in the list of those that touch both.
bool areExtrudedFacesFlush(Face const* first, Face const* second, Arr<VertexInfo> const& vertices,
                           Arr<int> const& commonVertices, double tol, bool* lookTheSameWay);

// Whether the face lies within the tolerance of the plane, or of that of the other face.
bool fitsIntoPlane(Face const* face, Plane const& plane, double tol);
bool fitsIntoPlaneOf(Face const* face, Face const* other, double tol);

// Whether the point lies within the distance of the face.
bool isPntNearFace(XYZ const& pnt, Face const& face, double maxDist);
