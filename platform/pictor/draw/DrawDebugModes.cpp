/*
 * Defines the switches of the drawing side as const objects, which get external linkage only from
 * the extern declarations in the included header.
 */
#include "pictor/draw/DrawDebugModes.h"

namespace DebugModes {

DebugMode const DontUseLODInVhlr("DontUseLODInVhlr", 5, "");
DebugMode const GfxUseFloatFacetedTopolForVHLR("GfxUseFloatFacetedTopolForVHLR", 5, "");
DebugMode const AllowThinLinesInPrinting("AllowThinLinesInPrinting", 5, "");
DebugMode const DontUsePaperSpaceVhlrForPrint("DontUsePaperSpaceVhlrForPrint", 5, "");
DebugMode const DontCachePushedSilhouettes("DontCachePushedSilhouettes", 5, "");

}
