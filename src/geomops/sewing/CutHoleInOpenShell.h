// Holes in open shells, the old way.
#pragma once

#include "basalt/Codes.h"

class CurveLoop;
class Geometry;

// Projects the closed loop onto the faces of the shell, along the direction or against it, and cuts these along it. With
// swapRemovedSide the shell gets a hole; without it, of each face that is cut only the piece inside the loop stays. Faces
// that the loop doesn't touch stay as they are.
//
// dir is turned round when the loop runs clockwise about it. holeId goes into the history keys of the new edges.
// ERR_ON_BOUNDARY: with requireSingleFace, the loop crosses an edge. ERR_NO_TARGET: it doesn't lie on the shell all around.
// After ERR_TOPOLOGY the shell is half changed, after other failures it is as before.
Err cutHoleInOpenShellDeprecated(CurveLoop* pLoop, double dir[3], Geometry* pShell, bool requireSingleFace, int holeId,
                                 bool swapRemovedSide);
