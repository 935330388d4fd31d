// Faces whose boundary has collapsed in places.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class EdgeLoop;
class Face;
class Geometry;
class TessEpsCntrl;

// Removes edges without length and slits, and splits edges that cross. Afterwards the loops are rebuilt.
//
// Versions 0 and 1 repair as earlier releases did, 2 is current. splitIntoFaces gives each loop a face of its own whose
// normal makes it counter-clockwise; with keepUniformLoops, not when all run one way. faceRemoved: nothing was left and
// the face is inactive. newEdges receives the edges that replace a pair. A failure leaves what was changed before it.
Err fixFaceDegeneracies(Geometry* geom, Face* face, int version, bool keepUniformLoops, bool splitIntoFaces,
                        bool* faceRemoved = nullptr, bool* orientationFlipped = nullptr, bool* changed = nullptr,
                        Arr<Edge*>* newEdges = nullptr);

// The repair of earlier releases. simpleOnly: only a face whose single loop has collapsed into a slit.
Err fixFaceDegeneracies_OLD(Geometry* geom, Face* face, bool simpleOnly, bool keepUniformLoops,
                            bool* faceRemoved = nullptr, bool* orientationFlipped = nullptr, bool* changed = nullptr,
                            Arr<Edge*>* newEdges = nullptr);
Err fixSimpleFaceDegeneracies(Geometry* geom, Face* face, bool* faceRemoved = nullptr, bool* changed = nullptr);

// The smallest tag of the loop's edges, negative when that edge runs against the loop; the fallback when none has a tag.
int getKeyForEdgeLoop(EdgeLoop* loop, int fallback);

// Takes edges without length off their faces; they are not deleted. Edges of protected faces stay.
Err removeDegenerateEdges(Face* face, TessEpsCntrl const& tolerances, crs::Set<Face*>* protectedFaces = nullptr,
                          bool* removedAny = nullptr);
