// Edges chained anew at one vertex of a face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
struct PntOnEdge;

// Gives each edge that ends at the vertex, as the face's loop runs, one that starts there as its next edge. Only links are
// set; loops are rebuilt from them later.
//
// The records name the edge ends at the vertex. alternating: ends and starts alternate around the vertex, and each end is
// linked to the start after it. Otherwise an end takes the only free start beside it first, and where both neighbours
// are free, the one after it; allowUnlinked lets some stay without a partner. Links made before a failure stay.
Err relinkEdgesAtVertexOnFace(Face* face, Arr<PntOnEdge*> const& pntsOnEdges, bool alternating, bool allowUnlinked);
