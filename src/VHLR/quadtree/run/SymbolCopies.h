// Uses for one instance what was processed for another.
#pragma once

#include "VHLR/quadtree/faces/FaceVHLR.h"
#include "VHLR/quadtree/lines/LineVHLR.h"
#include "VHLR/quadtree/objects/GInstanceVHLR.h"

// Appends copies of the objects that were processed for one record, for the use of another.
void copyObjectsIntoInstance(GInstanceVHLR const& processed, GInstanceVHLR& record, OwnerArr<LineVHLR> const& lines,
                             OwnerArr<FaceVHLR> const& faces, OwnerArr<GInstanceVHLR> const& instances,
                             OwnerArr<LineVHLR>& newLines, OwnerArr<FaceVHLR>& newFaces,
                             OwnerArr<GInstanceVHLR>& newInstances);
// Copies the work data of the source, and binds the objects to the nodes in them.
void initTempGroup(GInstanceVHLR& target, GInstanceVHLR const& source, Arr<LineVHLR*> const& lines,
                   Arr<FaceVHLR*> const& faces);
