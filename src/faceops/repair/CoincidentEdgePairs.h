// Slits: two edges in one place that a face's boundary runs along in opposite directions.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class EdgeHist;
class Face;
class Geometry;
class TessEpsCntrl;

// Whether the face's boundary runs along coincident edges in opposite directions; sameDirection: they are stored alike.
bool runOppositeWays(Edge const* first, Edge const* second, Face const* face, bool sameDirection);

// Closes all slits of the face. newEdges receives the edge that each leaves between the faces beyond it.
Err mergeOrRemoveCoincidentEdges(Geometry* geom, Face* face, TessEpsCntrl const& tolerances, bool* changed = nullptr,
                                 Arr<Edge*>* newEdges = nullptr);

// Takes both edges out of the face they share. Between two other faces one edge remains, a new one; a slit in a single
// other face is closed there as well, and only that sets changed.
Err mergeOrRemoveCoincidentEdgePair(Geometry* geom, Edge* first, Edge* second, bool* changed = nullptr,
                                    Edge** result = nullptr);

// Puts a copy, tagged by the history, in the edge's place in its loops. The edge itself stays, unlinked.
Err replaceEdgeByClone(Geometry* geom, Edge* edge, EdgeHist const& hist, Edge** clone);

// Forgets the face and the links on its side. The neighbours in the ring keep theirs.
void detachEdgeFromFace(Edge* edge, Face* face);
