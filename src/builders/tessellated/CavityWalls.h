// Which way the walls of cavities face.
#pragma once

#include "basalt/Codes.h"

class Geometry;

// Closed shells are turned outwards when they are built. Those that looked inwards and lie inside another shell are the walls of
// a cavity, and get their direction back.
Err turnCavityWallsBack(Geometry* body);
