// The names of the kinds of surfaces, for messages and dumps.
#pragma once

#include "surfaces/SurfaceType.h"

char const* getSurfTypeStr(SurfaceType type);
