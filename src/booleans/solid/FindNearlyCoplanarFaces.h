// Planes of two bodies that were meant to be one.
#pragma once

#include "basalt/Codes.h"

class Geometry;

// Whether a face of one lies nearly, but not quite, in the plane of a face of the other: within the vertex tolerance of the
// first body and a tenth of a degree.
Err findNearlyCoplanarFaces(Geometry const* first, Geometry const* second, bool* found);
