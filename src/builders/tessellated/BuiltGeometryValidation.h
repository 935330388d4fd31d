// Costly checks of what a build made, under debug modes.
#pragma once

#include "basalt/Geometry.h"
#include "builders/tessellated/ShapeBuildLog.h"
#include "builders/tessellated/TessFaceDesc.h"

class Geometry;

// Whether the body is sound, as a solid or as an open shell. The log learns what was found. A sound solid is also
// intersected with a shifted copy of itself, when a debug mode asks for that; the answer doesn't depend on it.
bool validateBuiltGeometry(Geometry const* geometry, Arr<Arr<TessFaceDesc>> const& faceSets, bool areSolidsExpected,
                           ShapeBuildLog* log);

// Intersects the body with a copy that is shifted by a part of its size, and tells what is wrong with the result, or
// `failed` when there is none.
Err validateByIntersectionShift(Geometry const* geometry, Outline const& outline, bool& failed, int& validationCode);
