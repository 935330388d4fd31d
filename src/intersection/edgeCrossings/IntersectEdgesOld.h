// The crossings of two edges by the rules of older documents.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/PntOnEdge.h"
#include "intersection/edgeCrossings/EdgeOverlap.h"

class Edge;
class Surface;
class TessEpsCntrl;

// The edges have to share a face.
Err intersectEdgesOld(Edge const* edge1, Edge const* edge2, TessEpsCntrl const& tols, Arr<ConstEdgeIntPnt>* crossings,
                      Arr<EdgeOverlap>* overlaps);
Err refineEdgeIntersectionOld(Edge const* edge1, Edge const* edge2, int side1, int side2, double* param1,
                              double* param2, EdgePnt* pnt1, EdgePnt* pnt2, TessEpsCntrl const& tols);
Err refineEdgeSurfaceIntersectionOld(Edge const* edge, Surface const* surface, EdgePnt* pnt, double* surfUV,
                                     double* param = nullptr);
