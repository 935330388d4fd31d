// The main stage: representations hide each other.
#pragma once

#include "VHLR/quadtree/run/HolderVHLR.h"

class VHLRProgressIndicator;

// The holders come sorted by depth. The progress indicator may be null.
void hideLinesBetweenHolders(Arr<HolderVHLR*> const& holders, AuxDataVHLR& view, VHLRProgressIndicator* progress);

// Where the occluding lines of the other holder cross them. lines: null for those of the target. Pieces take the place of
// their line.
void splitLinesAtCrossings(HolderVHLR& target, HolderVHLR& other, bool perspective, OwnerArr<LineVHLR>* lines);
// Both steps for a list of lines against all holders that may hide something in the box.
void splitAndHideLineList(Arr<HolderVHLR*> const& holders, HolderVHLR& owner, Outline const& box,
                          OwnerArr<LineVHLR>& lines, bool perspective);

void removeNearDuplicateParams(Arr<double>& params);  // in rising order; those within 1e-9 of the last one kept
