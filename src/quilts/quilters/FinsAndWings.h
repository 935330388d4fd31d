// Patches around a seed with two opposite sides that are points, its poles.
#pragma once

#include "basalt/Containers.h"
#include "quilts/patches/QuiltPatch.h"

// Axis a runs from pole to pole, b = 1 - a along the poles.

// A wedge beside the seed, between its side at alongValue over the range from t0 to t1 and a copy of that curve which is turned
// about the pole it ends in, so that its other end moves by `step` along the seed's derivative. poleEnd: 0 for the pole at t0, 1
// for that at t1. The pole's record may be null, and so may the debug graphics, which need the flag too.
Err createFinFromCurve(Surface const* seed, int a, double t0, double t1, double alongValue, int poleEnd, double step,
                       QuiltPatch* patch, QuiltPatchSingularity const* singularity, OwnerArr<GNode>* debugGraphics,
                       bool debugFlag);

// Patches in a row beyond a pole, which evaluate to it. Each holds a copy of the one before, or of the seed, mirrored at the pole
// between them. The far pole may be null for one patch. after: towards higher indices. corners: the seed's working area.
Err createMirroredWing(Surface const* seed, double const* nearPole, double const* farPole, int baseColumn, int baseRow,
                       OwnerArr<QuiltPatch>* patches, int numColumns, int b, int count, bool after,
                       double const (*corners)[2], int singulId, OwnerArr<GNode>* debugGraphics, bool debugFlag);
