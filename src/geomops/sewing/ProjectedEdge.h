// The curve in which a side face, carried on, meets a target surface: an edge that belongs to no geometry.
#pragma once

#include "basalt/Containers.h"
#include "basalt/geometry/UV.h"
#include "intersection/PntOnEdge.h"
#include "intersection/edgeCrossings/EdgeOverlap.h"

class Envelope;
class Face;
class TessEpsCntrl;
struct ProjectedEdgeEnds;
struct XYZ;

// The direction in which it starts, in the parameters of side 0 and side 1. found is false where the end points are enough,
// as between planes, and where nothing decides. The neighbour's parameters are null when the start is missing.
Err findProjectedEdgeStartDir(Edge const* edge, Face const* sideFace, Face const* targetFace,
                              ProjectedEdgeEnds const& ends, UV (&dirs)[2], bool* found);

// Whether the projected edge runs along the target edge before the point or beyond it.
bool edgePartlyCoincidesWithTargetEdge(Edge const* projectedEdge, Edge const* targetEdge, double param,
                                       EdgePnt const& pnt, bool isBefore, TessEpsCntrl const& tols);

// Whether a point of the edge lies on the line of the side edge at its start or end; without a direction, at that end.
bool intPntCoincidesWithTempEdgeEndpoint(Edge const* projectedEdge, double param, XYZ const& startDir,
                                         XYZ const& endDir, double tol, bool atStart);

// For two straight edges without a crossing: the start of the first, if it lies on the second.
Err addStartPointIntersection(Edge const* edge1, Edge const* edge2, TessEpsCntrl const& tols,
                              Arr<ConstEdgeIntPnt>* crossings, Arr<EdgeOverlap> const& overlaps);

// Of boxes in parameters that may be shifted by whole periods.
bool envelopesOverlapModuloPeriods(Envelope const& a, Envelope const& b, double tol, double const (&periods)[2],
                                   bool const (&isPeriodic)[2]);
