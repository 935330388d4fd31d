// Runs of edges between the same two faces made one edge.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class Face;
class Geometry;
class Surface;

// Replaces the edges from the first to the last, in the order of the face's loop. otherSurf takes the place of the second
// face where the edges have none; recomputeOtherSide: the merged edge's points there are projected anew.
Err mergeTopologicallyEquivalentEdges(Geometry* geom, Face* face, Edge* firstEdge, Edge* lastEdge, bool removeOldEdges,
                                      Surface const* otherSurf, bool recomputeOtherSide, Edge** newEdge = nullptr);
// Merges all such runs of an active face. Vertices at which the boundary of either face touches itself stay.
Err mergeTopologicallyEquivalentEdgesOfFace(Geometry* geom, Face* face);
// Takes much less time than face by face.
Err mergeTopologicallyEquivalentEdgesOfFaces(Geometry* geom, Arr<Face*> const& faces);
