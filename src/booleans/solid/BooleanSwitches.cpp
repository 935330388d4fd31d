#include "booleans/solid/BooleanSwitches.h"

namespace DebugModes {

DebugMode const DisableNonManifoldBooleans(
    "DisableNonManifoldBooleans", 5,
    "Disable the handling of non-manifold conditions by Boolean operations (i.e., fully or partially coincident edges "
    "for one or both input geometries).");
DebugMode const DoBooleanInputAccuracyCheck(
    "DoBooleanInputAccuracyCheck", 5,
    "Check for geometric inaccuracies in the input to Boolean operations. A DBG_WARN will be issued if inaccuracies "
    "are found. Such inaccuracies are a common cause of Boolean failures.");
DebugMode const ValidateBooleans(
    "ValidateBooleans", 5,
    "Validate the input and output geometry and topology for Boolean operations, allowing certain borderline "
    "intersections such as EdgeLoops that touch at a corner.");
DebugMode const ValidateBooleansStrictly(
    "ValidateBooleansStrictly", 5,
    "Validate the input and output geometry and topology for Boolean operations, disallowing certain borderline "
    "intersections such as EdgeLoops that touch at a corner. This overrides the debug mode ValidateBooleans.");

}
