// The first version of blends. It still serves profiles that lie in one plane.
#pragma once

#include "basalt/Codes.h"

class CurveLoop;
class Geometry;

// Between closed planar loops of equally many straight lines, each parallel to its partner. ERR_BAD_ARGUMENTS: they aren't
// such loops; ERR_NONE_FOUND: the lines have no parallel partners. Faces made before another failure stay in the geometry.
Err createBlendSolid_OLD(CurveLoop const* first, CurveLoop const* second, Geometry* geometry);
