// Polygons around the areas of a planar graph.
#pragma once

#include <vector>

#include "basalt/Containers.h"
#include "regions/polygons/PlanarFaces.h"

struct TracedPolygon {
  Arr<double[2]> points;  // closed, with the area to its left
  int part;               // of the area: one number for all polygons around a connected part
};

// All polygons around the wanted faces. Where a boundary comes back to a vertex, it is split there. The halves, one of each
// edge, give the order: a polygon begins with the first of its edges that they name, at the end where the area lies to the
// left, or always where the half starts.
std::vector<TracedPolygon> tracePolygons(Arr<double[2]> const& points, std::vector<PolygonGraphEdgeData> const& edges,
                                         PlanarFaces const& faces, std::vector<int> const& halves,
                                         std::vector<bool> const& isWantedFace, bool startsWithHalf);

// A region for each connected part: its outer polygon, then its holes.
Arr<Arr<Arr<double[2]>>> groupIntoRegions(std::vector<TracedPolygon> polygons);
