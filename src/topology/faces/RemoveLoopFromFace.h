// Taking a loop out of its face together with its edges.
#pragma once

#include "basalt/Codes.h"

class EdgeLoop;
class Geometry;

// Deletes the loop, and those of its edges that have no other face. A failure leaves the edges handled so far as they are.
Err removeLoopFromFace(EdgeLoop* loop, Geometry* geom);
