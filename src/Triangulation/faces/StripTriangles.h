// Triangles of strips, in the parameter plane.
#pragma once

#include "Triangulation/faces/StripQuads.h"

// Adds the points of the quads, their triangles and their outlines; either of the last two may be null. Triangles number the
// points from 0 and run counter-clockwise in the parameter plane. The points of an isoline are shared with the strip behind
// it. False when an outline can't be triangulated.
bool quadsToUvTriangles(Arr<StripQuad> const& quads, int d, Isoline* low, Isoline* high,
                        Arr<LoopPolygon> const& polygons, Arr<double[2]>* uvs, Arr<int[3]>* triangles,
                        OwnerArr<Arr<double[2]>>* outlines);
