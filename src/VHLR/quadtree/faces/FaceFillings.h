// What the view draws on faces.
#pragma once

#include "VHLR/quadtree/faces/FaceVHLR.h"
#include "pictor/nodes/GFilling.h"

class Face;
class GFace;
class Geometry;

// The element from which the view takes a face's filling. -1: the face has its own; -2: it has none.
constexpr int NO_FILLING_ELEMENT = -2;
ElementId getFillingElementId(GFace const* face, AuxDataVHLR const& view, GInstanceVHLR const* instance);

// Whether the face shows a filling in the view. The outputs may be null. excluded: it has one, or could have, but the view
// leaves it out. solid: it is a solid one. Without an instance the view isn't asked for another element's filling.
bool hasVisibleFilling(Face const* face, AuxDataVHLR const& view, GInstanceVHLR const* instance, bool* excluded,
                       bool* solid);

// Where copies of the object's face are made: the geometry itself when the engine has made the face, else the instance's
// work copy for it.
Geometry* getWorkGeometry(GInstanceVHLR& instance, FaceVHLR const& face, Geometry* geom);
// Those of the objects that were split off as regions.
void collectHatchedFaces(OwnerArr<FaceVHLR> const& objects, Arr<Face*>& faces);
