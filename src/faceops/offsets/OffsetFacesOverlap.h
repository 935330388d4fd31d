// Whether faces on parallel surfaces lie above each other.
#pragma once

#include "basalt/Codes.h"

class Face;
class Geometry;

// Whether two faces, whose surfaces are offsets of each other, would overlap when one is moved onto the other along the
// normals. The normals may be opposite. Each face may stand for the whole envelope of its surface instead. geom2 may be
// null if geom1 asks for the older intersection algorithms.
Err offsetFacesOverlap(Face const* face1, Geometry const* geom1, Face const* face2, Geometry const* geom2,
                       bool envelope1, bool envelope2, bool* overlap);
