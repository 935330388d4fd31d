// Debug modes of the builder. The one that disables co-edge curves is asked through areCoEdgeCurvesDisabled.
#pragma once

#include "basalt/diagnostics/DebugMode.h"

namespace DebugModes {

extern DebugMode const BRBMapFacesToNurbsSurfaces;
extern DebugMode const InformOfC2Discontinuities;
extern DebugMode const InformOfG2Discontinuities;

}
