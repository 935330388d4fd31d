// Debug modes of the tree and of what is cut out of its faces.
#pragma once

#include "basalt/diagnostics/DebugMode.h"

namespace DebugModes {

extern DebugMode const DontUseHeightInVhlrSorting;  // acts only together with the next one
extern DebugMode const DontUseOccludedVolumeInVhlrSorting;
extern DebugMode const GfxDontUseVhlrAccuracyCorrection;

}
