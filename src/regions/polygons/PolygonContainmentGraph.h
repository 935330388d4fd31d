// Which polygons lie inside which.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

struct PolygonContainmentGraph {
  crs::Map<int, crs::Set<int>> m_contained;  // each polygon has an entry, with all that lie inside it
  Arr<int> m_depths;                         // 1: in no other one
};

// Polygons don't cross each other; where they touch, the vertex tolerance counts. Those that are open or have fewer than
// three points contain nothing. ERR_FAILURE: polygons that do cross contain each other in a circle, and these have the
// depth 0.
Err createPolygonContainmentGraph(Arr<Arr<double[2]>> const& polygons, PolygonContainmentGraph* graph);

// Counter-clockwise at odd depths, clockwise at even ones.
void setPolygonOrientations(Arr<Arr<double[2]>>& polygons, PolygonContainmentGraph const& graph);
