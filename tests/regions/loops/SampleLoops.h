// Loops of straight curves.
#pragma once

#include <vector>

#include "regions/loops/LoopRegion.h"

// A loop through the corners in (u, v) of a plane, closed unless told otherwise. The curves are tagged from 1 on.
Owner<CurveLoop> makeLoop(std::vector<UV> const& corners, Plane const& plane = Plane(), bool isOpen = false);
// Clockwise, as the outline of a region.
std::vector<UV> makeOutline(UV const& low, UV const& high);

// Positive for a clockwise loop, which an outline is. Curves count by many chords.
double getClockwiseArea(CurveLoop const& loop, XYZ const& normal);
// Of the outline less the holes.
double getArea(LoopRegion const& region);
