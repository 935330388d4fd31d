// Curves above faces.
#pragma once

#include "basalt/Codes.h"

class Face;
class GCurve;

// Whether the curve, projected onto the face, lies inside it or crosses its boundary.
Err checkIfCurveOverlapsFace(GCurve const* curve, Face const* face, bool* overlaps);
