/*
 * Defines the debug switches of the tessellated builder, each with its name and a help text. Most
 * are read directly by other code through isSet, while the three for logs are private to this file
 * and are combined by getLogLevel into one number.
 */
#include "builders/tessellated/TessDebugModes.h"

namespace TessDebugModes {

using DebugModes::DebugMode;

DebugMode const forcePolymeshes(
    "TessellatedShapeBuilderForcePolymeshes", 5,
    "Solids are not generated at all, while AnyGeometries are always generated as polymeshes");
DebugMode const ignoreMemoryLimits(
    "TessellatedShapeBuilderIgnoreMemoryLimits", 5,
    "Tries to build a geometry/mesh even if the result will be beyond the memory limit.");
// Vertices are listed once and loops refer to them by number.
DebugMode const logNonGeometryFaceSets(
    "TessellatedShapeBuilderLogNonGeometryFaceSets", 5,
    "Log data from the face sets for which geometries were attempted, but were not generated. Face sets are in the - "
    "hopefully - IFC frendly format");
// Takes precedence over the mode above when both are set, as logFaceSetResult asks for this one
// first.
DebugMode const logNonGeometryFaceSetsRaw(
    "TessellatedShapeBuilderLogNonGeometryFaceSetsRaw", 5,
    "Log data from the raw face sets for which geometries were attempted, but were not generated.");
DebugMode const skipAll("TessellatedShapeBuilderSkipAll", 5, "Does not create anything - skips all.");
DebugMode const withDebugValidation(
    "TessellatedShapeBuilderWithDebugValidation", 5,
    "If TessellatedShapeBuilder is used, the resulting geometry is debug-validated instead of usual validation");
DebugMode const withDebugValidationAndChopping(
    "TessellatedShapeBuilderWithDebugValidationAndChopping", 5,
    "If TessellatedShapeBuilder is used, the resulting geometry is debug-validated, chopped and debug validated again");

// Not in the header, so that callers can't test one of the three and miss the order among them.
static DebugMode const s_withLogs("UseTessellatedShapeBuilderWithLogs", 5,
                                  "If TessellatedShapeBuilder is used, then collect and dump logs");
static DebugMode const s_withShortLogs("UseTessellatedShapeBuilderWithShortLogs", 5,
                                       "If TessellatedShapeBuilder is used, then collect and compressed dump logs");
static DebugMode const s_withVeryShortLogs(
    "UseTessellatedShapeBuilderWithVeryShortLogs", 5,
    "If TessellatedShapeBuilder is used, then collect and very comprerssed dump logs");

// The most detailed switch that is set wins: with the full and the very short logs both on, the
// level is 3. dumpShapeBuildLog writes nothing at level 0.
int getLogLevel() {
  if (s_withLogs.isSet()) return 3;
  if (s_withShortLogs.isSet()) return 2;
  return s_withVeryShortLogs.isSet() ? 1 : 0;
}

}
