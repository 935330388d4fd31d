// The places where the edges of a shadow meet each other.
#pragma once

#include "intersection/edgeCrossings/InteriorEdgeIntersections.h"
#include "solids/analysis/ShadowEdges.h"

// A curved edge bulges out of the box of its stored points, and silhouettes touch it just there. This box holds all of it.
Envelope getPaddedEnvelope(Edge const& edge, Envelope const& envelope);

// For each edge that others meet between its ends, the places in their order along it.
//
// Silhouettes end on the boundaries of their faces, and their shadows touch those of the boundaries there. Those of rims and
// seams may touch at a common end as well. Such a touch is one place, whatever the search for crossings makes of two edges that
// run along each other for a while.
Err findShadowCrossings(Arr<Edge const*> const& edges, crs::Set<Edge const*> const& silhouettes,
                        ShadowEnvelopes const& envelopes, Face const* shadowFace, TessEpsCntrl const& tols,
                        PntsOnConstEdges* pnts);
