// The four-sided pieces of a face between two neighbouring isolines. Their low and high sides lie on the isolines, the other
// two follow the boundary of the face.
#pragma once

#include "Triangulation/faces/IsolinePoints.h"

struct Isoline {
  double value = 0;
  Arr<IsolineCrossing> fromAbove, fromBelow;
  Arr<IsolinePoint> points;
};

// Counter-clockwise in the parameter plane: along the high isoline, chain A down, along the low isoline, chain B up.
struct StripQuad {
  int lowFrom = 0, lowTo = 0, highFrom = 0, highTo = 0;  // points of the isolines
  int sideLoopA = 0, sideLoopB = 0;
  Arr<int> sideChainA, sideChainB;  // the points of these polygons between the isolines
};

// False where the crossings of the two isolines don't match.
bool makeStripQuads(int d, Isoline const& low, Isoline const& high, Arr<LoopPolygon> const& polygons,
                    bool polygonsRunCCW, Arr<StripQuad>* quads);
