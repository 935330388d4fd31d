// What each edge of a WingedEdgeDataStructure is for the creasing.
#pragma once

#include "Triangulation/creasing/WingedEdgeDataStructure.h"

enum CreasingMark {
  CM_MERGED = -1,  // faces were merged across it
  CM_CONTOUR = 0,
  CM_SEGMENT = 1,
  CM_INTERNAL = 2,
  CM_FLAT = 3,           // between triangles in one plane
  CM_QUAD_DIAGONAL = 4,  // of a convex quadrilateral of contour sides and segments
  CM_INNER_SEGMENT = 5,  // one that separates nothing
  CM_REMOVED = 8,
  CM_FORWARD_SEGMENT = 9,  // runs as its edge does
  CM_BACKWARD_SEGMENT = 10
};

// All edges become CM_INTERNAL but those along the contours, which become CM_CONTOUR.
void markContours(WingedEdgeDataStructure const& faces, Arr<Arr<int>> const& contours, Arr<int>& marks);
