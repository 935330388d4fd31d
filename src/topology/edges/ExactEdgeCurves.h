// Edges that are exactly a line or an arc.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"
#include "basalt/containers/Owner.h"

class Edge;
class Face;
class GCurve;

// The line or arc that the edge is by the kind of the surface on that side, along the loop there. lineOnFace as in
// convertEdgeToCrv. ERR_NOT_APPLICABLE: the surface doesn't tell.
Err makeExactEdgeCurve(Edge const& edge, int side, int lineOnFace, Owner<GCurve>* curve);

// The arc about the centre that leaves the edge's start along a tangent and ends where the edge does in the face's loop. A
// closed edge gives the whole circle. ERR_SINGULAR: the tangent leads to or from the centre.
Err makeArcAlongEdge(Edge const& edge, Face const* face, XYZ const& centre, XYZ const& toStart, XYZ const& tangent,
                     double radius, Owner<GCurve>* arc);
