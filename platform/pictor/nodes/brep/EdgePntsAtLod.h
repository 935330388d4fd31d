// Which points of an edge a small drawing shows. The lines of edges and the facets of both faces take the same ones.
#pragma once

#include "pictor/nodes/brep/GEdge.h"

// How many of the stored points: about a pixel apart, and both ends.
int countPntsAtLod(GEdge const& edge, int lod);
// Number i of count as a stored point. They are evenly spread.
int getPntAtLod(GEdge const& edge, int i, int count);
