// The rings of edges around faces and their holes.
#pragma once

#include "pictor/nodes/brep/GEdgeLoop.h"

class EdgeLoop : public GEdgeLoop {};
