#include "quilts/QuiltDebugModes.h"

namespace DebugModes {

DebugMode const DividedSurface_SurfaceQuilt_ShowAsLabeledGrid(
    "DividedSurface_SurfaceQuilt_ShowAsLabeledGrid", 5,
    "Construct quilt for mesh face and display it as labeled grid. Overrides 'ShowAsFaces*' modes");
DebugMode const SurfaceQuilt_ShowProblems(
    "SurfaceQuilt_ShowProblems", 5,
    "Creates debug graphics to visualize problems encountered during quilt construction or validation");

}
