// Which way the walls of cavities face.
#pragma once

#include "basalt/Codes.h"

class Geometry;

// Closed shells are turned outwards when they are built. Those inside others that looked the other way than the outermost one
// are the walls of a cavity, and are turned into it. So a body may be given inside out.
Err turnCavityWallsBack(Geometry* body);
