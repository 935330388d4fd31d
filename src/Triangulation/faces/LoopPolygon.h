// The boundary of a face in its parameter plane, in pieces that are no longer than the points along the isolines are apart.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class Edge;
class EdgeLoop;
class Face;

struct LoopPolygonPoint {
  UV uv;
  double t = 0;                // on the edge, in stored order
  Edge const* edge = nullptr;  // the later one at a vertex between two
};
// Closed: the last point is joined to the first.
using LoopPolygon = Arr<LoopPolygonPoint>;

// The points of the edges, and others between them where they are more than the step apart in u (0) or v (1). A problem is
// reported and leaves the polygon as far as it got.
LoopPolygon polygonFromLoop(Face const* face, EdgeLoop const* loop, int acrossDirection, double stepAcross);

// Whether the loops have the face to their left in the parameter plane.
bool runCounterClockwise(Arr<LoopPolygon> const& polygons);
