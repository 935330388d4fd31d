// What is done to the lines of a viewport before they are drawn.
#pragma once

#include "VHLR/printing/GStoreLineVhlr.h"

class GContextVhlr;

// Takes out what lies under nearer lines of other drawn curves. The context may be null.
void processInvisibleLines(OwnerArr<GStoreLineVhlr>& chainLines, GContextVhlr* context);

// Cuts gaps into lines around nearer ones of other elements that cross them. The segment lines stay as they are.
void processHalloedGaps(OwnerArr<GStoreLineVhlr>& chainLines, OwnerArr<GStoreLineVhlr>& segmentLines,
                        GContextVhlr* context);
