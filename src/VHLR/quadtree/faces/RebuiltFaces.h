// The last touch for faces that were rebuilt from their visible boundary.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "pictor/nodes/brep/EdgePnt.h"

class Edge;
class Face;
class FaceVHLR;
class Geometry;
class Surface;

// One face for each outer loop, with its holes. keepFirst: the face keeps the first of them, else it is removed. False: the
// face has fewer than two, or a loop couldn't be moved.
bool splitDisjointContoursVHLR(Geometry* geom, Face* face, bool keepFirst, Arr<Face*>* newFaces, bool wholeLoops);

// As many points as the edge has, at equal distances in space. The ends stay.
Err uniformizeEdgePnts(Surface const* surface, Edge const* edge, Arr<EdgePnt>& pnts);
void uniformizeFaceEdgePoints(Face* face);

// Discards and destroys the objects. The edges of many faces in one geometry are settled at once.
void discardFaces(OwnerArr<FaceVHLR>& faces);
