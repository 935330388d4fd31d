// The edges of the shadow that a solid casts on a plane.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class Edge;
class EdgeHist;
class Face;
class GCurve;
class Geometry;

// The side of every shadow edge on which the shadow face lies. There is none on the other side.
constexpr int SHADOW_SIDE = 0;

using ShadowEnvelopes = crs::Map<Edge const*, Envelope>;  // in the parameters of the shadow face

// An edge of the shadow face through two or more points, which stands in no loop yet.
Edge* addShadowEdge(Arr<double[2]> const& uvs, bool isArc, Face* shadowFace, Geometry* geom, EdgeHist const& hist);

// The edge that a curve casts along the direction. ERR_NOT_APPLICABLE: its shadow is a point, and there is no edge.
Err appendShadowOfCurve(GCurve const& curve, XYZ const& direction, Face* shadowFace, Geometry* geom,
                        EdgeHist const& hist, Edge** edge);
