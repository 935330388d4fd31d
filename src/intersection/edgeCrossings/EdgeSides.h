// On which side of a surface an edge runs, from end to end.
//
// For plane cuts and splits of faces, whether an edge crosses a surface or only touches it is decided here alone, by the sides
// before and after each place where it comes to the surface. Round a loop the sides change an even number of times: the section
// of a face has as many starts as ends. Booleans decide for themselves.
#pragma once

#include "basalt/Containers.h"
#include "pictor/nodes/brep/EdgePnt.h"

class Edge;
class Surface;
class TessEpsCntrl;

// 1 above the surface, where its normal points to, -1 below, 0 on it.
using SurfaceSide = int;

struct SurfaceContact {
  double param = 0;
  EdgePnt pnt;
  SurfaceSide before = 0, after = 0;  // 0 beyond the ends of the edge
  int hit = 0;                        // its place in the order in which intersectEdgeWithSurface finds them

  bool isCrossing() const { return before * after < 0; }
  bool isTouch() const { return before * after > 0; }
};

struct EdgeSides {
  bool hasFailed = false;      // the edge could not be intersected: contacts may be missing
  bool liesInSurface = false;  // then there are no contacts
  SurfaceSide atStart = 0, atEnd = 0;
  Arr<SurfaceContact> contacts;  // a vertex on the surface is one

  SurfaceSide afterStart() const { return atStart != 0 ? atStart : contacts.front().after; }
};

// tol: how far from the surface a vertex may lie on it. Between the vertices the sides are exact, but places count as one where
// they lie too close together for an edge, or where a face that touches the surface would be cut into slivers.
//
// From a vertex on the surface the edge may stay within the tolerance and come to the surface only far away. The vertex stands
// for that place too when usesVertex tells that it is needed anyway, as where another edge at it lies in the surface. When only
// what lies below the surface is kept, it also does so where it lies below itself, or where the edge leaves the surface only by
// rounding.
EdgeSides findEdgeSides(Edge const& edge, Surface const& surface, TessEpsCntrl const& tols, double tol,
                        bool const (&usesVertex)[2], bool keepsBelow);
