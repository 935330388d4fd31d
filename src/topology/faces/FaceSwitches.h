// Debug modes and journal directives that change what faces answer.
#pragma once

#include "basalt/diagnostics/DebugMode.h"

namespace DebugModes {

extern DebugMode const DontUseEdgeLoopDimensionsInFaceting;
extern DebugMode const UseEarlyReturnInFindInteriorExtremaInDirections;
extern DebugMode const UseFacetsFloatAccuracyCorrection;

}

// Whether the journal asks for the older, looser boxes around faces.
bool useLooseFaceBBoxes();
