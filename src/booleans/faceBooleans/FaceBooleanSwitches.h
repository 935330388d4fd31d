// Debug modes of the Booleans of faces.
#pragma once

#include "basalt/diagnostics/DebugMode.h"

namespace DebugModes {

extern DebugMode const BooleanOverlappedMassFacesOff;    // faces that overlap aren't split
extern DebugMode const BooleanOverlappedMassFacesTrace;  // as TraceFaceBoolean, without the journal
extern DebugMode const FaceBooleanFabricCutting;         // overlapping pieces of edges stay as they are
extern DebugMode const FaceBooleanTestHarness;  // Booleans of bodies also run those of their faces, and journal them
extern DebugMode const ReportSuspiciousPointsInFB;
extern DebugMode const TraceFaceBoolean;

}
