// The places where an edge meets a surface.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "curves/CompareSetResult.h"
#include "pictor/nodes/brep/EdgePnt.h"

class Edge;
class Plane;
class Surface;
class TessEpsCntrl;

// CSR_POINTS with the points in the order along the edge, CSR_WHOLE_A when the edge lies in the surface, CSR_DISJOINT or
// CSR_FAILURE. Entry i of each output array belongs to one point; arrays may be null. dropTouching: places where the edge
// only touches the surface don't count. Those with a plane do between the ends of the edge: callers trim curves at them.
CompareSetResult intersectEdgeWithSurface(Edge const* edge, Surface const* surface, TessEpsCntrl const* tols,
                                          Arr<double>* edgeParams, Arr<EdgePnt>* edgePnts, Arr<double[2]>* surfUVs,
                                          bool append, bool dropTouching);

// The same for a plane, always appending. CSR_WHOLE_A already when all stored points are nearer than coplanarTol; a
// negative one turns that off.
CompareSetResult intersectEdgeWithPlane(Edge const* edge, Plane const* plane, TessEpsCntrl const* tols,
                                        bool dropTouching, Arr<double>* edgeParams, Arr<EdgePnt>* edgePnts,
                                        Arr<double[2]>* surfUVs, double coplanarTol);

// Whether the edge only touches the surface at a common point, curving away from it.
Err edgeSurfIntIsTouchingPoint(Edge const* edge, double param, EdgePnt const* pnt, Surface const* surface,
                               double const* surfUV, TessEpsCntrl const* tols, bool* touching);
