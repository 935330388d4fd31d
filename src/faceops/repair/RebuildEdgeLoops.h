// Loops made from the links of edges.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class EdgeLoop;
class Face;

// Heads each chain of linked edges on the face with a new loop, closed when the chain comes back to its start.
//
// Closed loops of fewer than three segments enclose nothing: unless keepDegenerateLoops, they are removed and their edges
// taken off the face, not deleted. ERR_SINGULAR: nothing else was there. ERR_TOPOLOGY: an edge isn't on the face, or the
// links back from an open chain don't mirror those ahead. ERR_FAILURE: links run into a circle that misses its start. Loops
// built before a failure stay.
Err rebuildEdgeLoops(Face* face, Arr<Edge*>& edges, bool keepDegenerateLoops, Arr<EdgeLoop*>* newLoops = nullptr,
                     bool* hasOpenLoop = nullptr, bool* removedEdges = nullptr, Arr<Edge*>* removedEdgesOut = nullptr);
