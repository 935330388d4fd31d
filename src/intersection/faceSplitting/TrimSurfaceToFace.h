// Ruled and revolved surfaces cut down to the part that their face covers.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class Geometry;

// Bounds the profiles of the face's surface to its envelope if one of them is closed. The face keeps its shape.
// ERR_FAILURE: not for this kind of surface.
Err trimClosedCurveSurface(Face* pFace);

// Gives a piece of a divided face a surface whose profiles end where it was cut off; where it wasn't they stay as they are.
// A ruled piece moves to a new face with its tag, and the old one stays as an inactive face.
//   corners: of the surface's envelope before the face was divided
//   params: the values of u and v at which it was divided. They tell the cuts on both sides of a piece apart only when
//   they ascend: else pieces between two cuts keep their surface.
Err trimSurfaceToEnvelope(Geometry* pGeom, Face* pFace, double const (&corners)[2][2], Arr<double> const (&params)[2]);
