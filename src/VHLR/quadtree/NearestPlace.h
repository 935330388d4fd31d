// Where the lines of a quad-tree are nearest to a point.
#pragma once

#include "VHLR/quadtree/GQuadTree.h"
#include "basalt/Geometry.h"

// The tree holds lines only; those of some objects are left out. False: none comes within reach.
bool findNearestPlace(GQuadTree const& lines, XYZ const& pnt, double reach, Arr<void const*> const& leftOut,
                      XYZ& place);
