// Runs of edges that don't exist yet, from one point of a face's boundary to another.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/PntOnEdge.h"
#include "intersection/faceSplitting/PreEdge.h"

class CurveLoop;
class FaceSurfXSeg;

// Must not outlive the face whose boundary edges it names.
struct PreEdgeChain {
  Arr<PreEdge> m_preEdges;
  bool m_endsSet = false;     // somebody looked for the two points; one of them may still be unset
  PntOnEdge m_pntsOnEdge[2];  // where the chain starts and ends on the boundary

  PreEdge const& getPreEdge(int i) const { return m_preEdges[i]; }
};

// Where an open loop of curves starts and ends on the boundary of the face: the first edge that is within tol of an end, or
// a later one met while the other end is still looked for. ERR_FAILURE when an end isn't on the boundary; the other one is
// there all the same.
Err intersectCurveLoopWithEdges(Face const* face, CurveLoop const* loop, double tol, PntOnEdge ends[2], int* numCurves);

// One pre-edge for each curve. Both ends have to lie on the boundary; one of them may instead lie on an edge of
// freeEndEdges, and then stays unset in the chain.
Err makePreEdgeChainFromCurveLoop(CurveLoop const* loop, Face const* face, TessEpsCntrl const& tols,
                                  Owner<PreEdgeChain>* out, Arr<Edge const*> const* freeEndEdges);
// start and end may be null; they count only with endsSet.
void preEdgeChainFromEdgeArr(Arr<Edge*> const& edges, bool endsSet, PntOnEdge const* start, PntOnEdge const* end,
                             PreEdgeChain* out);
// A chain of one pre-edge, without tag.
void convertXSegToPreEdgeChain(FaceSurfXSeg const& xSeg, Owner<PreEdgeChain>* out);

// One edge for each pre-edge, each a ring of its own. Its history key: {histType, tag of the pre-edge, histThird, -1}. After
// a failure the edges made so far stay in the geometry and in the array.
Err makeEdgesFromPreEdgeChain(PreEdgeChain const* chain, int histType, int histThird, Face* face, Geometry* geom,
                              Arr<Edge*>* out, bool oneSided);
