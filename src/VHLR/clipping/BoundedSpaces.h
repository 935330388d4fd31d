// What the host asks of bounded spaces.
#pragma once

#include "pictor/draw/BoundedSpace.h"

// The box, scaled about its centre.
void boundedSpaceFromOutline(Outline const& box, double scale, BoundedSpace& out);
// Looks at the first axes only; the others are no limit for the planes. A space that lies wholly inside the other doesn't
// count, unless any corner inside is enough.
bool boundedSpacesIntersect(BoundedSpace const& a, BoundedSpace const& b, bool anyCornerInside, int numAxes);
// The same space with the world's z as its third axis. A plain copy, with a warning, when no axis is parallel to z.
void createNormalizedCopyOfBoundedSpace(BoundedSpace const& in, BoundedSpace& out);
// The first axis that is parallel to the direction up to rounding; -1: none.
int findParallelBasisVector(BoundedSpace const& space, XYZ const& dir);
// False when nothing of the box is left.
bool intersectOutlineWithBoundedSpaceOutline(BoundedSpace const& space, Outline& box);
// Inactive bounds become active just outside the box. The others move out by the same small distance.
void moveInactiveClipPlanesOutsideTheOutline(Outline const& box, BoundedSpace& space);
