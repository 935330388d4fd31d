// The points where the boundary of a face meets a surface.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "pictor/nodes/brep/EdgePnt.h"

class Edge;
class Face;
class Surface;
class TessEpsCntrl;
struct EdgePntVec;

// Entry i of the five arrays belongs to one point; a vertex is listed once. Edges that lie in the surface go into a set of
// their own. omitTouchingPnts: only places where an edge passes through the surface. The directions, which may be null, are
// those of findBoundaryEPVs without options, and the arrays then have an entry a direction.
Err intersectFaceBoundaryWithSurface(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                                     Arr<Edge*>* edges, Arr<double>* edgeParams, Arr<EdgePnt>* edgePnts,
                                     Arr<double[2]>* surfUVs, Arr<double[3]>* xyzPnts,
                                     crs::Set<Edge const*>* coincEdges, bool omitTouchingPnts,
                                     Arr<EdgePntVec>* dirs = nullptr);

// The point inside an edge that lies in the surface where face and surface become tangent; there the intersection curve
// turns round. At most one is found.
Err findIsolatedTangenciesInsideCoincEdge(Edge const* edge, Face const* face, Surface const* surface,
                                          TessEpsCntrl const& tols, Arr<double>* edgeParams, Arr<EdgePnt>* edgePnts,
                                          Arr<double[2]>* surfUVs, bool append);
