// The curve to which an edge moves when the face beside it is offset.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class Face;
class GCurve;
class Surface;

// Where the offset surface cuts that of the face, next to the edge: along the edge as it runs in the face's loop, between
// the projections of its ends. Null on any failure; else the caller owns the curve.
GCurve* getCurveOffsetFromEdge(Surface const* offsetSurface, Edge const* edge, Face const* face);

// The same, but only curves without bounds are cut at the projections. Null surface: the edge's own curve. ERR_NONE_FOUND:
// the surfaces don't meet.
Err computeEdgeOffsetCurve(Surface const* offsetSurface, Edge const* edge, Face const* face, Owner<GCurve>* curve);
