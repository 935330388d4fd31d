// The edges of the two planar ends of a solid, which come from one profile.
#pragma once

#include "basalt/Containers.h"
#include "basalt/geometry/UV.h"

class CurveLoop;
class Edge;
class Face;
class GCurve;
class Geometry;
struct EdgePnt;

// What one curve of the profile has become.
struct CapEdges {
  GCurve const* curve = nullptr;
  Edge* startEdge = nullptr;
  Edge* endEdge = nullptr;
};

// For each loop its curves in their order. Both caps were made from these loops. False: they differ.
bool pairCapEdges(OwnerArr<CurveLoop> const& loops, Face* startCap, Face* endCap, Arr<Arr<CapEdges>>* pairs);

// For a profile curve on the axis about which the caps are turned: the edge of the start cap also takes the place of that in
// the end cap.
void joinCapEdgesOnAxis(Geometry* geom, Edge* startEdge, Face* endCap, Edge* endEdge);
// With the points that the edge gets.
void joinCapEdgesOnAxis(Geometry* geom, Edge* startEdge, Face* endCap, Edge* endEdge, Arr<EdgePnt> const& pnts);

// Places the edge's points on one side. The other side and the arc bit stay. False: it has another number of points.
bool writeImage(Edge* edge, int side, Arr<UV> const& image);
