// Faces split along a closed loop inside them.
#pragma once

#include "basalt/Codes.h"

class CurveLoop;
class Face;
class Geometry;

constexpr Err ERR_MEETS_INNER_LOOP = Err(68);
constexpr Err ERR_MEETS_OUTER_LOOP = Err(69);

// Cuts out what lies inside a closed loop that doesn't meet the boundary. newFaces has two slots: [0] takes the face around
// the loop, [1] what was inside, with the holes there.
//   keepInputFace: the face itself becomes the outer one, else it is removed
//   addToGeometry: the geometry takes over the new faces, else they are the caller's
//   checkOuterAndInnerApart: a loop that meets others of the face gives one of the codes above, else ERR_INVALID_RESULT
//   checkOption: the kind of the intersection test, see EdgeIntersectionCheckOptions
Err splitFaceWithInsideLoop(Face* face, CurveLoop const* loop, Geometry* geom, Face** newFaces, bool keepInputFace,
                            bool addToGeometry, bool checkOuterAndInnerApart, bool checkOption);
