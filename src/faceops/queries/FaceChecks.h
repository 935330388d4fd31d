// Comparisons and measures of faces.
#pragma once

#include "basalt/Codes.h"

class Face;
class Geometry;
class TessEpsCntrl;
class TrfUV;

// Whether the faces have the same edges: equal in number and tags, and each pair in one place.
bool areFacesCongruent(Face const* a, Face const* b, TessEpsCntrl const& tol);

// Whether the loops of f1 may be carried over to f0 by the map, which takes parameters of f1 to those of f0. On periodic
// surfaces the mapped face must stay within the range of f0.
bool canUseUVTrfForMergeFaces(Face const* f0, Face const* f1, TrfUV const* trf);

// ERR_FAILURE when an active face has an invalid loop, or one that runs the wrong way.
Err checkFaceLoops(Geometry const* geom);

// The length of all loops. Edges that give no curve count as 0.
Err computeFacePerimiterSlowly(Face const* face, double* perimeter);
