// What the debug mode "DebugOffsetFaces" tells about faces that were moved.
#pragma once

#include "basalt/Codes.h"

// To the debug output. Nothing without the mode.
void traceOffset(char const* format, ...) __attribute__((format(printf, 1, 2)));

// Hands the error on. With the mode a failure is reported.
Err exitWithError(Err err);
