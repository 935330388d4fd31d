// The curve in which two faces meet.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class GCurve;

// As far as both faces reach. confirmed: it was found to lie on both. When it wasn't, their surfaces meet in one curve, but
// the faces may miss each other. ERR_FAILURE: there is no curve, or more than one.
Err faceXFaceToCurve(Face const* face1, Face const* face2, Owner<GCurve>* curve, bool* confirmed);
