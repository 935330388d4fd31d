// Switches of the drawing side.
#pragma once

#include "basalt/diagnostics/DebugMode.h"

namespace DebugModes {

// Without extern, a const object at namespace scope would be a separate one in each source that
// includes this.
extern DebugMode const DontUseLODInVhlr;
extern DebugMode const GfxUseFloatFacetedTopolForVHLR;
extern DebugMode const AllowThinLinesInPrinting;
extern DebugMode const DontUsePaperSpaceVhlrForPrint;
extern DebugMode const DontCachePushedSilhouettes;

}
