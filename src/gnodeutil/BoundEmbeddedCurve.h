// The part of a curve on a surface that lies over a rectangle of the surface's parameters.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Envelope;
class GCurve;
class GNode;
class Surface;

// Cuts the curve where it meets the rectangle's sides, and hands out the stretches inside, in order. The last of them is the
// given curve itself, taken from its owner; without any the owner keeps it. No rectangle: the surface's own one. `sides`
// receives copies of the rectangle's sides in space.
Err boundEmbeddedCurveByEnvelope(Surface const* surface, Envelope const* rectangle, Owner<GCurve>& curve,
                                 double proximity, OwnerArr<GCurve>& pieces, OwnerArr<GNode>* sides = nullptr);
