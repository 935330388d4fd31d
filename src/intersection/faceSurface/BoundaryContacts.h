// The places where the boundary of a face meets a surface, and where their intersection goes on from there.
//
// The boundary changes the side of the surface an even number of times. So as many pieces of the intersection start on it as
// end.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "intersection/PntOnEdge.h"

class Face;
class Surface;
class TessEpsCntrl;

struct BoundaryContact {
  PntOnEdge place;
  UV surfUV;
  XYZ pnt;
  XYZ ahead;  // the direction of the intersection: the cross product of the normals of face and surface
  // Whether the intersection runs in the face ahead of the place, and behind it. Both where it only passes the boundary, neither
  // where the boundary only touches the surface.
  bool runsAhead = false, runsBehind = false;
  bool isKnown = false;  // not at poles, seams, ends of open loops and where face and surface are tangent
  bool isClear = false;  // on both ways the boundary leaves the surface by more than the tolerance
};

// A vertex on the surface is one place, on the first of its edges. Edges that lie in the surface are collected in the set. Their
// ends belong to the edges beside them.
Err findBoundaryContacts(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                         Arr<BoundaryContact>* contacts, crs::Set<Edge const*>* coincEdges);
