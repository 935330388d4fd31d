// Edges cut into pieces.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/PntOnEdge.h"

class Edge;
class Face;
class GNode;
class GeomGenerator;
class Geometry;

// The points of an edge at the two ends of an interval, in the direction of a face's loop.
struct intervalPnts {
  EdgePnt m_start, m_end;
};

// Cuts the edge at points on it, given in ascending order. The edge itself becomes the first piece.
Err splitEdgeManyTimes(Edge* edge, Arr<PntOnConstEdge> const& pnts, Geometry* geom, Arr<Edge*>* pieces = nullptr);

// The edge itself becomes the first half.
Err splitEdgeInHalves(Edge* edge, Geometry* geom, Edge** secondHalf);

// Replaces the edge by one edge for each interval and each gap around them. Intervals are disjoint and ascending, in
// parameters along the loop of the face. Ends nearer to each other than mergeTol become one. intervalEdges[i] is the edge
// of interval i. copyTag: pieces get the edge's tag instead of their own.
Err splitToTopologicallyEquivalentEdges(Geometry* geom, Edge* edge, Face* face, Arr<double[2]> const* intervals,
                                        Arr<intervalPnts> const* pnts, double mergeTol, Arr<Edge*>* intervalEdges,
                                        Arr<Edge*>* gapEdges, bool copyTag);

// Makes the piece from t0 to t1 and links it beside the edge it comes from.
Err insertNewEdgeInSequence(Geometry* geom, Face* face, Edge* source, double t0, EdgePnt const& p0, double t1,
                            EdgePnt const& p1, Edge** newEdge, bool copyTag, int pieceIdx);

// Gives an edge or a face the tag of another node. The tag that it had leads to no node from then on.
void takeOverTag(Geometry const& geom, GNode* node, int tag);
void takeOverTag(Geometry const& geom, Edge* edge, Edge const& source);

// The accurate points of a new edge from t0 to t1.
Err tessellateEdgeParamRange(Edge const* edge, double t0, EdgePnt const& p0, double t1, EdgePnt const& p1,
                             Arr<EdgePnt>* pnts);

// The tag of the edge that was cut first to make the one with this tag, or -1.
int findOrigEdgeForSplitEdge(GeomGenerator const* generator, int edgeTag);
