// Edges that don't exist yet: what curves, edges and intersections become before a face is split along them.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "pictor/nodes/brep/EdgePnt.h"

class Edge;
class EdgeHist;
class Face;
class GCurve;
class Geometry;
class TessEpsCntrl;

struct PreEdge {
  Arr<EdgePnt> m_edgePnts;  // side 0: on the face that is to get the edge; side 1 only if the source had one
  bool m_is3DArc = false;   // a circular arc in space
  int m_tag = -1;           // of the source, for the history key of the edge

  void setEdgePnts(Edge const* edge);
};

void PreEdgeFromEdge(Edge const* edge, PreEdge* out);
// The curve is carried over to the nearest points of the face's surface.
Err makePreEdgeFromCurve(GCurve const* curve, Face const* face, TessEpsCntrl const& tols, PreEdge* out);

// An edge of the geometry that belongs to no loop. Unless it is one-sided, the face is on both of its sides. Null after a
// failure, which may leave an unfinished edge in the geometry.
Edge* makeEdgeFromPreEdge(PreEdge const* preEdge, Face* face, bool oneSided, bool reversed, Geometry* geom,
                          EdgeHist const* hist);

// Sets the four ring links of an edge: to the edge itself, which makes it a ring of its own, or to null. Its neighbours
// aren't told.
void setAllLinks(Edge* edge, Edge* node);
