// Switches for those who look into the creasing of a region. All are off.
#pragma once

#include <atomic>

#include "basalt/Containers.h"

extern std::atomic<bool> dbgPrintCreasingInput;
extern std::atomic<bool> dbgCheckExtractedRegions;  // reports what is wrong, and goes on
extern std::atomic<bool> dbgCheckCreasedFaces;      // a merge of faces fails when it leaves something wrong

// To the debug output.
void dbgPrintAutoCreasingInput(Arr<double[2]> const& uvs, Arr<double> const& heights, Arr<Arr<int>> const& contours,
                               Arr<int[2]> const& segments);
