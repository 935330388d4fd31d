// What the host changes about the lines of an element.
#pragma once

#include "VHLR/quadtree/run/HolderVHLR.h"
#include "VHLR/quadtree/run/SymbolMatching.h"

// The host's answers for the element of the instance, which rep shows. Lists stay as they are where there are none.
SymbolStageData askForHostEdits(GInstanceVHLR const& instance, GRep const& rep);
// Suppressed edges go on hiding, but aren't drawn. Further curves become lines, whose nodes stand in the output.
void applyHostEdits(SymbolStageData const& edits, GInstanceVHLR& instance, HolderVHLR& holder);
