// Where lines of constant u or v cross the boundary of a face.
#pragma once

#include "Triangulation/faces/LoopPolygon.h"
#include "Triangulation/faces/StripTolerance.h"

class Face;

struct IsolineCrossing {
  int loop = -1;  // the number of the polygon
  // The neighbouring points of the polygon. A point on the isoline is passed over.
  int before = -1, after = -1;
  double coordinate = 0;  // along the isoline
};

// Crossings of the isoline where coordinate d, 0 for u, has the value, in ascending order. Where the boundary runs along the
// isoline, those seen from above (greater values) differ from those seen from below: each side gets the points at which the
// boundary leaves the isoline on that side. They lie on the curves of the edges or else on the sides of the polygons.
void findIsolineCrossings(Face const* face, int d, double value, Arr<LoopPolygon> const& polygons, bool onCurves,
                          Arr<IsolineCrossing>* fromAbove, Arr<IsolineCrossing>* fromBelow);
