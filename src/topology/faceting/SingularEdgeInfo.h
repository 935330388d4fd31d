// Boundary points along lines that become a single point in the plane of the triangulation.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class DomainMap;
struct TriInputBndInfo;

// Removes them from the points, from the counts and from the boundary info. The map must be a quadratic one. After a
// failure the three may disagree.
Err removeSingularEdgeInfo(DomainMap const* map, Arr<int>& pntsPerLoop, Arr<double[2]>& uvs, TriInputBndInfo* bndInfo);
