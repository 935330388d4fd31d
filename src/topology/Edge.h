// The edges of bodies.
#pragma once

#include "pictor/nodes/GEdge.h"

class Edge : public GEdge {};
