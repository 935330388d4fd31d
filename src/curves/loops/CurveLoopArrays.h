// Many loops at once, and loops of curves from loops of edges.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class EdgeLoop;
class Trf;

OwnerArr<CurveLoop> copyCurveLoops(OwnerArr<CurveLoop> const& loops, bool keepTags);  // leaves null entries out
Err transformCurveLoops(Trf const& trf, OwnerArr<CurveLoop>* loops);  // what comes before a failure stays transformed

// Fills an empty loop with the curves of the edges, which carry the edges' tags. The open flag stays.
Err convertEdgeLoopToCurveLoop(EdgeLoop const* edgeLoop, CurveLoop* out);
