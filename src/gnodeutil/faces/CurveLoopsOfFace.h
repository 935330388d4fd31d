// The boundary of a face as loops of curves.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class Face;

// One loop for each outer loop of the face, in their order; holes are left out. After a failure the array may hold some of
// them. The loops are marked open, like every new one.
Err collectCurveLoopsOfFaceEdges(Face const* face, OwnerArr<CurveLoop>& loops);
