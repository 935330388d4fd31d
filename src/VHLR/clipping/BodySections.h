// Tells apart the sections of bodies that touch or cross each other in one mesh.
#pragma once

#include "VHLR/clipping/GInterGraph.h"

class Plane;

// One array for each body, with the sides of its hollows. False: the segments run in no closed loops, or around a hollow that
// is in no body.
bool findBodySections(Arr<SectionSegment> const& segments, Plane const& plane, Arr<Arr<SectionSegment>>& bodies);
