// Switches for blends.
#pragma once

#include "basalt/diagnostics/DebugMode.h"

namespace DebugModes {

extern DebugMode const DontValidateVertexPairSet;  // of blends through several sections
extern DebugMode const FormElem_MSSB_ComputeFixedSizeHermites;
extern DebugMode const WarnOnDegenerateBlends;  // between profiles in one plane

}
