// Where a loop of curves lies relative to a face.
#pragma once

#include "basalt/Codes.h"

class CurveLoop;
class Face;

// position: -1 inside, 1 outside, 0 when a curve meets an edge of the face, and after every failure.
Err mockCheckFaceCurveLoopPosition(Face const* face, CurveLoop const* loop, int& position);
