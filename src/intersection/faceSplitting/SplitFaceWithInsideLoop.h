// Faces split along a closed loop inside them.
#pragma once

#include "basalt/Codes.h"

class CurveLoop;
class Face;
class Geometry;

// Cuts out what lies inside a closed loop that doesn't meet the boundary. newFaces has two slots: [0] takes the face around
// the loop, [1] what was inside, with the holes there.
//   keepInputFace: the face itself becomes the outer one, else it is removed
//   addToGeometry: the geometry takes over the new faces, else they are the caller's
//   checkOuterAndInnerApart: a loop that meets an outer loop of the face gives 69 and one that meets a hole 68, else both 14
//   checkOption: the kind of the intersection test, see EdgeIntersectionCheckOptions
Err splitFaceWithInsideLoop(Face* face, CurveLoop const* loop, Geometry* geom, Face** newFaces, bool keepInputFace,
                            bool addToGeometry, bool checkOuterAndInnerApart, bool checkOption);
