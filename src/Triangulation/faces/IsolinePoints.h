// The points along an isoline at which the strips on its sides meet.
#pragma once

#include "Triangulation/faces/IsolineCrossings.h"

struct IsolinePoint {
  double coordinate = 0;
  bool isCrossing = false;  // else one between crossings
  int uvIndex = -1;         // among the points of the facets, from its first use on
};

// One point for crossings at one place, and further ones a step apart from each crossing up to the next, outside the face
// too.
Arr<IsolinePoint> tessellateIsoline(Arr<IsolineCrossing> const& fromAbove, Arr<IsolineCrossing> const& fromBelow,
                                    double step);
