// Switches of the builder of face sets.
#pragma once

#include "basalt/Debug.h"

namespace TessDebugModes {

extern DebugModes::DebugMode const forcePolymeshes;
extern DebugModes::DebugMode const ignoreMemoryLimits;
extern DebugModes::DebugMode const logNonGeometryFaceSets;
extern DebugModes::DebugMode const logNonGeometryFaceSetsRaw;
extern DebugModes::DebugMode const skipAll;
extern DebugModes::DebugMode const withDebugValidation;
extern DebugModes::DebugMode const withDebugValidationAndChopping;

int getLogLevel();  // 0: no log, to 3: the longest

}
