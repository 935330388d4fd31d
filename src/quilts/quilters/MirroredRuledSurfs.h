// Point reflections of ruled surfaces, for quilts that go on beyond an end where the profiles meet.
#pragma once

#include "basalt/Containers.h"
#include "pictor/curves/GCurve.h"
#include "quilts/patches/QuiltPatch.h"

// Debug graphics may be null.
Err createMirroredRuledSurf(GCurve const* const (&profiles)[2], XYZ const& centre, Owner<Surface>& mirrored,
                            OwnerArr<GNode>* debugGraphics);

// Fills `count` patches in a row with copies of the ruled surface over [0, 1], each reflected at the point that it shares with
// the one before. They lie beyond the end, 0 or 1, where the profiles meet, all collapse into that point, and begin at the
// integer innerEdge. The patches stand in the order of their u from firstSlot on.
Err createMirroredRuledSurfPatches(GCurve const* const (&profiles)[2], int end, int innerEdge, int count,
                                   int evaluPntId, OwnerArr<QuiltPatch>& patches, int firstSlot,
                                   OwnerArr<GNode>* debugGraphics);
