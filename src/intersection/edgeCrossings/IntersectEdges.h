// The crossings and overlaps of two edges of one face, or of two faces on one surface.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/PntOnEdge.h"
#include "intersection/edgeCrossings/EdgeOverlap.h"

class Edge;
class TessEpsCntrl;
class TrfUV;
struct EdgeDataCache;

// The crossings in the order found. Edges that coincide somewhere have overlaps only. oldRules: as intersectEdgesOld.
// Each cache belongs to its edge.
Err intersectEdges(Edge const* edge1, Edge const* edge2, TessEpsCntrl const& tols, Arr<ConstEdgeIntPnt>* crossings,
                   Arr<EdgeOverlap>* overlaps, bool oldRules, EdgeDataCache* cache1 = nullptr,
                   EdgeDataCache* cache2 = nullptr);

// The sides on which the edges have one face, or faces on coincident surfaces. trf maps parameters of edge 2's face to
// those of edge 1's.
Err getSharedFace(Edge const* edge1, Edge const* edge2, int* side1, int* side2, TrfUV* trf);
