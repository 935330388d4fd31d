// The last stage: what is left goes back into the representations.
#pragma once

#include "VHLR/quadtree/objects/GSymbolVHLR.h"
#include "VHLR/quadtree/run/HolderVHLR.h"
#include "VHLR/quadtree/run/ViewRegistryVHLR.h"

class VHLRProgressIndicator;

// Empties the holders.
void emitVisibleObjects(ViewRegistryVHLR& registry, Arr<HolderVHLR*> const& holders, OwnerArr<GSymbolVHLR>& symbols,
                        VHLRProgressIndicator* progress);
void computeOutputBoxes(ViewRegistryVHLR const& registry);  // of all representations, those of symbols too
