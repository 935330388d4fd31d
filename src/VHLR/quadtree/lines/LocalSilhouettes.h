// Edges on the outline of a solid that the host wants drawn in the silhouette style.
#pragma once

#include "VHLR/quadtree/lines/EdgeVHLR.h"
#include "pictor/draw/RetouchTable.h"

// Appends one piece for each segment that meets the edge object, marked where the segment has the silhouette style.
void splitAtRetouchSegments(EdgeVHLR const& edge, RetouchTableRec const& rec, ElementId silhouetteStyle,
                            OwnerArr<LineVHLR>& pieces);
