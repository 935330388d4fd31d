// The faces of bodies.
#pragma once

#include "pictor/nodes/GFace.h"

class Face : public GFace {};
