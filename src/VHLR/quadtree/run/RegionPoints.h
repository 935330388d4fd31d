// Points at which the regions of a filled face are asked whether they are seen.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class FaceVHLR;
class GQuadTree;

// An inner point in view coordinates. Regions are cut along the chords of lines, but what covers them ends at the lines
// themselves: wherever there is room, the point lies farther inside than the gap. False: there is none.
bool findRegionPoint(FaceVHLR const& region, double gap, bool perspective, XYZ& pnt);

// Where the line at the height y crosses an outline that fills the box; in rising order.
Arr<double> findOutlineCrossings(GQuadTree const& outline, Outline const& box, double y);
