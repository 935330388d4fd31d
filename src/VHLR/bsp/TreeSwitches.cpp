/*
 * Defines the debug modes that the sorting of faces and the splitting of polygons ask for.
 */
#include "VHLR/bsp/TreeSwitches.h"

namespace DebugModes {

DebugMode const DontUseHeightInVhlrSorting("DontUseHeightInVhlrSorting", 5, "");
DebugMode const DontUseOccludedVolumeInVhlrSorting("DontUseOccludedVolumeInVhlrSorting", 5, "");
DebugMode const GfxDontUseVhlrAccuracyCorrection("GfxDontUseVhlrAccuracyCorrection", 5, "");

}
