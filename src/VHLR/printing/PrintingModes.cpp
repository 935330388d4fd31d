/*
 * Defines the debug modes of hidden-line printing, each registered under its own identifier; being
 * const, they have external linkage only through the extern declarations in the included header.
 */
#include "VHLR/printing/PrintingModes.h"

namespace DebugModes {

DebugMode const DontCombinePolygonsInVhlr("DontCombinePolygonsInVhlr", 5, "");
DebugMode const GfxDontDrawNRCRinVHLR("GfxDontDrawNRCRinVHLR", 5,
                                      "Do not draw the NRCR on a vector printer (or preview)");
DebugMode const UnionAnnotationPolymeshesInVHLR("UnionAnnotationPolymeshesInVHLR", 5, "");
DebugMode const Use2PassExportExploded("Use2PassExportExploded", 5, "");
DebugMode const GfxDontDrawSmallFillPatternLinesInVHLR("GfxDontDrawSmallFillPatternLinesInVHLR", 5, "");
DebugMode const VhlrForceSerial("VhlrForceSerial", 5, "Force serial execution in Vhlr");

}
