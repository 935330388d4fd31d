// Chains of edges cut where they cross the boundary of a face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/PntOnEdge.h"
#include "intersection/faceSplitting/PreEdgeChain.h"

struct EdgeDataCache;
struct EdgeOverlap;

// Where a piece of a chain edge starts.
struct ChainEdgeSegment {
  PntOnConstEdge m_start;           // on the chain edge
  bool m_startsAtBoundary = false;  // crosses a boundary edge there, or starts to run along it
  PntOnConstEdge m_bndyPnt;         // the same point on the boundary edge, if any
  bool m_startsOverlap = false;     // runs along the boundary
  bool m_inside = false;            // runs into the face
};

// Cuts the chain into pieces inside, outside and on the boundary of the face. Any output may be null.
//
// Each piece becomes a chain, with its ends on the boundary, an array of edges, or both. Edges need a geometry and a history
// type; those of pieces that nobody asked for are removed again, as are all after a failure.
//   append: outputs keep what they hold
//   intersectFlag: the old rules of intersectEdges
//   edgeCache: keeps the data of boundary edges from one call to the next
Err trimEdgeChainToFaceBndy(PreEdgeChain const* chain, Face* face, TessEpsCntrl const& tols,
                            OwnerArr<PreEdgeChain>* insideChains, OwnerArr<PreEdgeChain>* outsideChains,
                            OwnerArr<PreEdgeChain>* boundaryChains, bool append, Arr<Arr<Edge*>>* insideEdges,
                            Arr<Arr<Edge*>>* outsideEdges, Arr<Arr<Edge*>>* boundaryEdges, Geometry* geom, int histType,
                            int histThird, bool intersectFlag, crs::Map<Edge const*, EdgeDataCache>* edgeCache);

// The starts of the pieces of one edge that has the face on a side, in ascending order. An end of the edge that lies on the
// boundary is reported apart.
Err trimEdgeToFace(Face* face, Edge* edge, TessEpsCntrl const& tols, Arr<ChainEdgeSegment>* segments,
                   bool* startOnBoundary, bool* endOnBoundary, PntOnEdge* startPnt, PntOnEdge* endPnt,
                   bool intersectFlag, crs::Map<Edge const*, EdgeDataCache>* edgeCache);

// The ends of an overlap on its first (which = 0) or second edge.
Err getOverlapEnds(Edge* edge, int which, EdgeOverlap const& overlap, PntOnEdge ends[2]);

// Whether an open loop of curves that starts and ends on the boundary of a face also lies partly inside and partly outside,
// and whether it runs along the boundary.
Err checkForTransverseIntersections(CurveLoop const* loop, Face const* face, TessEpsCntrl const& tols,
                                    bool* crossesBoundary, bool* runsAlongBoundary);
