// Where an edge goes from the boundary of a face.
#pragma once

#include "basalt/Codes.h"

class Edge;
class Face;
class TessEpsCntrl;

// Edge A leaves the point A(tA) = B(tB) of the boundary edge B in its stored order. Into result: 0 into the face, 1 out of
// it, 2 along the boundary in its loop's direction, 3 against it. With useBsDirection only 2 and 3 are possible. Both edges
// have to bound the face.
Err edgeEntersFace(Edge const* edgeA, Face const* face, Edge const* edgeB, double tA, double tB, bool useBsDirection,
                   TessEpsCntrl const* tols, int* result);

// The same for SewShell_2_0: only a boundary parameter within 1e-9 of 0 or 1 is a vertex, and a failure leaves the answer.
Err edgeEntersFace_2_0(Edge const* pEdge, Face const* pFace, Edge const* pFaceEdge, double edgeParam,
                       double faceEdgeParam, bool overlap, int* pAnswer);
