// Edges that pass through a vertex of the intersection graph end there afterwards.
#pragma once

class TessEpsCntrl;
struct PntOnEdge;

// Whether the point is farther than the vertex tolerance from both ends of its edge.
bool canSplitEdge(PntOnEdge const& pnt, TessEpsCntrl const& tols);
