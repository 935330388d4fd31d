// From the edges of a mesh to its facets.
#pragma once

#include <utility>

#include "basalt/Containers.h"

class GPolyMesh;

// Keys are the indices of the two vertices, the lower one first. An inner edge stands here twice, a boundary edge once.
struct PolyMeshEdgeMap {
  using Edge = std::pair<int, int>;
  crs::MultiMap<Edge, int> m_facets;
  GPolyMesh const* m_mesh = nullptr;
};

void buildPolyMeshEdgeMap(PolyMeshEdgeMap& map, GPolyMesh const& mesh);
void destroyPolyMeshEdgeMap(PolyMeshEdgeMap& map);
