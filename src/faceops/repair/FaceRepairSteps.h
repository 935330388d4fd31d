// Steps that the present repair of faces shares with that of earlier releases.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class EdgeLoop;
class Face;
class Geometry;

// Removes edges without length, splits edges where others of the face meet them between their ends, and closes slits. The
// links in the loops are still those of the old boundary. newEdges receives the edges that replace a slit.
Err cleanBoundary(Geometry* geom, Face* face, bool* splitAny, bool* changed, Arr<Edge*>* newEdges);

// Leaves the first loop on the face and moves each other one to a new face, unless all run one way and keepUniformLoops is
// set. A face whose loop runs clockwise is turned over.
Err giveLoopsTheirFaces(Geometry* geom, Face* face, Arr<EdgeLoop*> const& loops, bool keepUniformLoops,
                        bool* orientationFlipped, bool* changed);
