// The boxes around faces that older journal files were recorded with.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class Edge;
class EdgeLoop;
class Face;

// Like Face::computeBBox, but every edge's box has the margin on all sides, and the face's box too. At least one of the
// outputs is needed. Kept outlines are added to, and an edge that has one already is not measured again.
Err Face_computeBBoxOLD(Face const* face, double margin, Outline* outline, crs::Map<Edge const*, Outline>* edgeOutlines,
                        crs::Map<EdgeLoop const*, Outline>* loopOutlines, bool keepCachedOutlines);
