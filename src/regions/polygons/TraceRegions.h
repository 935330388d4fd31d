// Polygons around the areas of a planar graph.
#pragma once

#include <vector>

#include "basalt/Containers.h"
#include "regions/polygons/PlanarFaces.h"

// A region for each connected part of the wanted faces: its outer polygon, then its holes, all with the area to their
// left. Where a boundary comes back to a vertex, it is split there.
Arr<Arr<Arr<double[2]>>> traceRegions(Arr<double[2]> const& points, std::vector<PolygonGraphEdgeData> const& edges,
                                      PlanarFaces const& faces, std::vector<bool> const& isWantedFace);
