// Switches for looking into surface quilts.
#pragma once

#include "basalt/diagnostics/DebugMode.h"

namespace DebugModes {
extern DebugMode const DividedSurface_SurfaceQuilt_ShowAsLabeledGrid;
extern DebugMode const SurfaceQuilt_ShowProblems;
}
