// Points of edges and corners, from the surfaces that meet there.
#pragma once

#include "basalt/Codes.h"

class Edge;
class Surface;
class TessEpsCntrl;
struct EdgePnt;

// Gives an edge between two faces its ends, null for those that it has, and with buildMiddlePoints the points between them, on
// the intersection of the surfaces. After a failure the edge has its ends alone.
//
// A reference edge tells where the edge leaves its start: as the reference leaves its end 0 or 1, any other number standing
// for the nearer one. recomputeStartDirs: the edge's own directions are taken all the same, but from the start point that the
// reference edge gave.
Err setAndBuildEdgePoints(TessEpsCntrl const& tol, Edge& edge, EdgePnt const* startPnt, EdgePnt const* endPnt,
                          bool buildMiddlePoints, bool updateEnvelopes, Edge const* refEdge, int refEdgeEnd,
                          bool warnOnFailure, bool recomputeStartDirs);

// Finds the place of the point uv1 of the first surface on the others. When it doesn't lie on all three, all parameters become
// those of their common point. Without a third surface only uv2 is found, whatever the distance.
Err refineVertex(Surface const* surf1, Surface const* surf2, Surface const* surf3, double* uv1, double* uv2,
                 double* uv3);
