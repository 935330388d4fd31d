// All edges of a face, loop after loop, each in ring order.
#pragma once

#include "basalt/Containers.h"

class Edge;
class Face;

// Append to the array.
void edgesToArray(Face* face, Arr<Edge*>* edges);
void edgesToArray(Face const* face, Arr<Edge const*>* edges);

// Replaces what the array held.
void getFaceEdges(Face* face, Arr<Edge*>* edges);
