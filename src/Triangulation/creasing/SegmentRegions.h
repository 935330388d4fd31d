// The part of a divided region that directed segments enclose.
#pragma once

#include "Triangulation/creasing/WingedEdgeDataStructure.h"

// Keeps what lies to the left of the segments around it, and merges faces that touch.
Err extractFaceRegions(WingedEdgeDataStructure& faces, Arr<Arr<int>> const& contours, Arr<int[2]> const& segments);
