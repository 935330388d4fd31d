// Polygonal regions: an outer polygon followed by its holes. A polygon is closed when it ends where it begins.
#pragma once

#include "basalt/Containers.h"

bool isPolygonClosed(Arr<double[2]> const& polygon);

// Inside an odd number of the polygons. A point on one of them counts as boundaryCounts says. Open polygons are skipped,
// and when the first one is open, the answer is false; with skipClosureCheck all count as closed.
bool isPntInAnyPolygonalRegion(Arr<Arr<double[2]>> const& polygons, double const pnt[2], bool boundaryCounts,
                               bool skipClosureCheck);
// Inside the first polygon and outside the others.
bool isPntInPolygonalRegion(Arr<Arr<double[2]>> const& region, double const pnt[2], bool boundaryCounts,
                            bool skipClosureCheck);

// The outer polygon counter-clockwise, holes clockwise.
void orientPolygonalRegion(Arr<Arr<double[2]>>& region);
// Turns loose polygons, which may lie inside each other but don't cross, into regions. A polygon inside a hole begins a
// region of its own.
void sortAndOrientPolygonalRegions(Arr<Arr<double[2]>>& polygons, Arr<Arr<Arr<double[2]>>>& regions);
void sortAndOrientPolygonalRegionsIndices(Arr<Arr<double[2]>>& polygons, Arr<Arr<int>>& regions);

// Whether closed polygons have the same corners in the same sense, wherever they begin. A tolerance that isn't above 0
// stands for 1e-9.
bool arePolygonsEquivalentCoincident(Arr<double[2]> const& a, Arr<double[2]> const& b, bool sameDirection, double tol);
