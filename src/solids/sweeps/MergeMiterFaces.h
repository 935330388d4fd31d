// Removes the walls inside a swept solid: the end faces of consecutive pieces, which lie back to back on one mitre surface.
#pragma once

#include <set>

#include "basalt/Codes.h"

class Face;
class Geometry;

// Joins the faces round both mitre faces edge by edge. The mitre faces stay, inactive and without loops, also after a failure.
// Their edges must match in opposite order.
Err mergeMiterFaces(Face* face1, Face* face2, Geometry* geometry);

// Whether the edges that mergeMiterFaces would join have their ends in common. Between these, two edges on one curved mitre
// surface may differ by more than the tolerance.
bool miterCornersCoincide(Face* face1, Face* face2, double tol);

Err facesShareAnEdge(Face const* face1, Face const* face2, bool* pShared);

// Whether both faces have as many loops and each pair of loops as many edges.
Err edgeCountsMatch(Face const* face1, Face const* face2, bool* pMatch);

// Adds the active faces round both faces, which must still be active, but neither of the two.
Err addAdjacentFaces(Face* face1, Face* face2, std::set<Face*>* pSet);
