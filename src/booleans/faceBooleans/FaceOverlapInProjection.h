// How a rectangle lies on a face, both seen along the z axis.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"
#include "curves/CompareSetResult.h"

class Face;
class Geometry;

// The rectangle is given by two opposite corners, of which only x and y count. CSR_DISJOINT; CSR_POINTS: they overlap in part;
// CSR_WHOLE_A: the rectangle lies inside the face.
//
// quick: only the boxes in the parameter plane are compared. Else the face must be horizontal. rectangleEnvelope: the box of
// the rectangle there. Both outputs may be null.
Err overlapsFaceInProjection(double const (*rectangle)[3], Face const* face, bool quick, double tol,
                             CompareSetResult* result, Envelope* rectangleEnvelope);

// Adds a loop of four edges along the box, seen from above, to a horizontal face.
Err addRectangleLoopToPlanarFace(Outline const& box, Geometry* geometry, Face* face);
