// The first stage: each representation becomes a holder, hidden against itself.
#pragma once

#include "VHLR/quadtree/run/HolderVHLR.h"
#include "VHLR/quadtree/run/SymbolMatching.h"
#include "VHLR/quadtree/run/ViewRegistryVHLR.h"

class VHLRProgressIndicator;

// Both transforms are of unit scale; the second one places what lies on the underlay layer.
void collectObjects(ViewRegistryVHLR& registry, AuxDataVHLR& view, OwnerArr<HolderVHLR>& holders, Trf const& viewTrf,
                    Trf const& underlayTrf, VHLRProgressIndicator* progress);

// Appends the holder of one representation. That of a linked model takes whatever direction the host fills in for it, that
// of the host's model only one that the host confirms.
void collectRecord(ViewRegistryVHLR& registry, Owner<GInstanceVHLR> record, OwnerArr<HolderVHLR>& holders,
                   bool isLinked, VHLRProgressIndicator* progress);

// Fills one holder, with all that is nested in the representation. Linked models append holders of their own. extra, which
// may be null, receives what the host adds to a symbol. True: crop planes have changed something.
bool collectRepresentation(ViewRegistryVHLR& registry, GRep* rep, HolderVHLR& holder, OwnerArr<HolderVHLR>& holders,
                           bool retouched, Pick const& pick, Trf const& trf, GInstanceVHLR& instance,
                           SymbolStageData* extra, VHLRProgressIndicator* progress);

// Mirrored in depth when the view shows its underlay from the other side.
Trf getUnderlayTrf(AuxDataVHLR const& view, Trf const& viewTrf);
