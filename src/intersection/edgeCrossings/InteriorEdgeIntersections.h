// The places inside edges where others of a set meet them.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/Envelope.h"
#include "intersection/PntOnEdge.h"
#include "intersection/edgeCrossings/EdgeOverlap.h"

class Edge;
class TessEpsCntrl;

using PntsOnConstEdges = crs::Map<Edge const*, Arr<PntOnConstEdge>>;

// For each edge that others meet between its ends, the places in their order along it. Edges whose boxes in `envelopes`
// are apart are not compared; an edge that is missing there gets an unset box. oldRules: as for intersectEdges.
Err findInteriorEdgeIntersections(Arr<Edge const*> const* edges, TessEpsCntrl const& tols, PntsOnConstEdges* pnts,
                                  crs::Map<Edge const*, Envelope>* envelopes, bool oldRules);
// Adds what intersectEdges found for two edges, as far as it lies between the ends of an edge.
Err appendEdgeIntPoints(Edge const* edge1, Edge const* edge2, Arr<ConstEdgeIntPnt> const* crossings,
                        Arr<EdgeOverlap> const* overlaps, TessEpsCntrl const* tols, PntsOnConstEdges* pnts);
// Sorts the points of each edge and drops those that repeat the one before.
Err cleanEdgeIntPntList(TessEpsCntrl const* tols, PntsOnConstEdges* pnts);
void dbgDrawPntOnEdge(PntOnEdge const& pnt);
