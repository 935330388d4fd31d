// Debug modes of the draw context for hidden lines.
#pragma once

#include "basalt/diagnostics/DebugMode.h"

namespace DebugModes {

extern DebugMode const DontCombinePolygonsInVhlr;
extern DebugMode const GfxDontDrawNRCRinVHLR;            // the crop region hides nothing
extern DebugMode const UnionAnnotationPolymeshesInVHLR;  // meshes of tags are painted whole
extern DebugMode const Use2PassExportExploded;           // an export has lines and regions, no trimmed nodes
extern DebugMode const GfxDontDrawSmallFillPatternLinesInVHLR;
extern DebugMode const VhlrForceSerial;

}
