// A strip cut off along the boundary of a face.
#pragma once

#include "basalt/Codes.h"

class Face;
class OffsetBoundaryBySideFaceHelper;

// Cuts the face along what is new in its offset boundary since the last time, and takes its place by two faces: the strip
// beside the boundary, and what lies inside the offset. Either is null when nothing is there. To widen the strip, set
// greater distances and split the inner face again with the same offsetter.
//
// Where all new loops of a contour are closed, only the first one cuts it: when all sides of a plate move, the strips beside
// its holes stay in the inner face. To cut them off too, move the sides of the outline and those of each hole in steps of their
// own, and split after each.
//
// The new faces are the caller's, their edges the offsetter's geometry's. The old face stays behind there without loops,
// inactive, or is deleted when it was moved as a whole; one that the geometry doesn't own remains the caller's. After a
// failure a part that couldn't be cut is whole in one of the outputs.
Err splitFaceByOffsettingSideFaces(Face* face, OffsetBoundaryBySideFaceHelper& offsetter, Face** strip, Face** inner);
