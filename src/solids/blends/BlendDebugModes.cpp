/*
 * Defines the debug switches for blends. Constants at namespace scope are private to their source
 * unless declared extern, so the header must be included here.
 */
#include "solids/blends/BlendDebugModes.h"

namespace DebugModes {

DebugMode const DontValidateVertexPairSet("DontValidateVertexPairSet", 5,
                                          "Don't call validateVertexPairSet For some regression tests.");
DebugMode const FormElem_MSSB_ComputeFixedSizeHermites(
    "FormElem_MSSB_ComputeFixedSizeHermites", 5,
    "Compute fixed size Hermite surfaces or curves to approximate swept blends.");
DebugMode const WarnOnDegenerateBlends("WarnOnDegenerateBlends", 5, "");

}
