// Debug modes of the Booleans of bodies.
#pragma once

#include "basalt/diagnostics/DebugMode.h"

namespace DebugModes {

extern DebugMode const DisableNonManifoldBooleans;
extern DebugMode const DoBooleanInputAccuracyCheck;  // only where dbgAssent agrees
extern DebugMode const ValidateBooleans;
extern DebugMode const ValidateBooleansStrictly;

}
