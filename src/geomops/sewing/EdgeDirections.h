// Questions about an edge and the normals of the faces beside it.
#pragma once

#include "basalt/Codes.h"

class Edge;
class Face;

// Whether the faces at the edge form a hollow there; false and ERR_SINGULAR where they are tangent.
Err edgeIsConcave(Edge const* edge, Face const* face, bool* isConcave);

// Compares the direction in which the edge runs in the loop of loopFace, with reverse, or the opposite one, without, with the
// normal of another face. Only one output is left true: the first when they agree, the second when they are opposed. Both
// stay true after any failure; ERR_SINGULAR: they are square to each other.
Err sideEdgeDirVsTargetNormal(Edge const* edge, double param, Face const* loopFace, bool reverse,
                              Face const* normalFace, double const* uv, bool negateNormal, bool* agrees,
                              bool* isOpposed);

// The edge of the face at the vertex where the other edge starts or ends, in stored order: the one by which a walk around
// the vertex reaches the face. Null when gaps keep it from there.
Edge* getEdgeOnFaceAtVertex(Face* face, Edge* edge, bool atStart);
