// Loops made from edges whose links are lost.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class EdgeLoop;
class Face;
class TessEpsCntrl;

// Throws the face's loops away and builds them anew from its edges, by the places where these end. Tries once more with
// twice the vertex tolerance before it fails. allowUnlinked: open loops may result. newLoops receives the loops.
//
// After a failure the face has no loops or some of them, and the edges' links are void.
Err relinkEdgesOnFaceGeometrically(Face* face, Arr<Edge*>& edges, TessEpsCntrl const& tolerances, bool allowUnlinked,
                                   Arr<EdgeLoop*>* newLoops = nullptr);
// One attempt.
Err relinkEdgesOnFaceWithTol(Face* face, Arr<Edge*>& edges, double vertexTol, bool allowUnlinked,
                             Arr<EdgeLoop*>* newLoops = nullptr);
