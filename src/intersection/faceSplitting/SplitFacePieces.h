// What the pieces of a face that was split along curves are called, and which of them gets a hole.
#pragma once

#include "basalt/Containers.h"

class EdgeLoop;
class Face;
class Geometry;
class TracedLoop;

// The index of the innermost candidate that has the loop's first point inside, or -1.
int getContainingLoop(EdgeLoop const* loop, Arr<EdgeLoop*> const& candidates, double tol);

// Stands for a tag where there is none.
constexpr int NO_EDGE_TAG = 2147483647;
// The smallest tag of the loop's edges; NO_EDGE_TAG for an empty loop.
int getMinEdgeTag(EdgeLoop const* loop);

// The number that tells the piece inside the loop from the others in its history key. It comes from the new edges, with the
// opposite sign where the loop runs against them, so that the two sides of a cut differ.
int getTagForSplitFace(TracedLoop const* loop);
// The same by the edge with the smallest tag alone. Loops without new edges go by their old ones.
int getTagForSplitFaceNew(TracedLoop const* loop, bool negate);

// The faces lose their loops and stay as inactive ones, since their maker still lists them.
void removeFacesFromGeometry(Arr<Face*> const& faces, Geometry* geom);
