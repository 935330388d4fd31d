// Which layers of a view hide which.
#pragma once

#include "VHLR/quadtree/faces/FaceVHLR.h"

// Whether the layers let `other` hide or split the line.
bool canObjectAffectLine(ObjectBaseVHLR const& line, ObjectBaseVHLR const& other);
// Whether they let the object hide a point of the face.
bool canFaceAffectObject(FaceVHLR const& face, ObjectBaseVHLR const& object);
