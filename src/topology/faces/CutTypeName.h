// The names of the kinds of cut faces, for dumps.
#pragma once

#include "pictor/nodes/brep/GFace.h"

char const* getCutTypeName(GFace::CutType cutType);  // empty, with a warning, for any other value
