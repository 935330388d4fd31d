/*
 * Defines the debug modes with their names and help texts. Constants at namespace scope would be
 * private to this file by default; the extern declarations in the included header make them
 * visible to others.
 */
#include "booleans/faceBooleans/FaceBooleanSwitches.h"

namespace DebugModes {

DebugMode const BooleanOverlappedMassFacesOff("BooleanOverlappedMassFacesOff", 5, "");
// Either this mode or TraceFaceBoolean turns tracing on, and both are read when a
// FaceBooleanTraceScope is made.
DebugMode const BooleanOverlappedMassFacesTrace("BooleanOverlappedMassFacesTrace", 5, "");
DebugMode const FaceBooleanFabricCutting(
    "FaceBooleanFabricCutting", 5, "This debug mode enables validation for delete overlapped almost equal segments");
DebugMode const FaceBooleanTestHarness("FaceBooleanTestHarness", 5, "");
DebugMode const ReportSuspiciousPointsInFB(
    "ReportSuspiciousPointsInFB", 5,
    "This debug mode enables validation of input and output from FaceBooleanCOntroller::execute().  In particular, "
    "edge "
    "end points that have suspicious relationships near vertex tolerance are reported and this will cause FB to fail.");
DebugMode const TraceFaceBoolean(
    "TraceFaceBoolean", 5,
    "This debug mode enables verbose tracing of the geometry input into a face boolean operation and traces the "
    "subsequent stages of splitting and merging edges and resolving the output geometry. If room calculations fail, "
    "geometry input to face booleans is a prime suspect. Re-running the user action with this mode often sheds light "
    "on "
    "the problem.");

}
