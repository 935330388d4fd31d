#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/MeshGraph.h"
#include "gnodeutil/meshes/GPolyMeshUtil.h"
#include "regions/polygons/GraphUtil.h"

static char const A_SOURCE[] = "GPolyMeshUtil";

void GPolyMeshUtil::getBoundaries(Arr<int[3]> const& triangles, Arr<Arr<int>>& boundaries, Arr<char> const* edgeFlags) {
  struct Use {
    int count = 0;
    bool isMarked = false;
  };
  crs::Map<std::pair<int, int>, Use> uses;
  for (int t = 0; t < triangles.size(); ++t) {
    for (int k = 0; k < 3; ++k) {
      Use& use = uses[std::minmax({triangles[t][k], triangles[t][(k + 1) % 3]})];
      ++use.count;
      if (edgeFlags && (*edgeFlags)[t] >> k & 1) use.isMarked = true;
    }
  }
  crs::Map<int, crs::Set<int>> graph;
  for (auto const& [edge, use] : uses)
    if (use.count == 1 || use.isMarked) GraphUtil::addEdge(graph, edge.first, edge.second);
  GraphUtil::extractChains(graph, boundaries);
}

void GPolyMeshUtil::makeGraphFromMesh(Arr<int[3]> const& triangles, MeshGraph* graph) {
  // A triangle that names a vertex twice has no place in the graph; a third one at an edge is known at its other edges.
  for (int t = 0; t < triangles.size(); ++t)
    (void)MeshGraphUtil::addFace(*graph, triangles[t][0], triangles[t][1], triangles[t][2], t);
}

bool GPolyMeshUtil::isEdgeABoundaryEdge(MeshGraph const& graph, int a, int b) {
  if (auto const start = graph.find(a); start != graph.end())
    if (auto const edge = start->second.find(b); edge != start->second.end())
      return MeshGraphFaceAccessor::isBoundary(*edge->second);
  return A_FAIL(false, 8, "The edge did not exist in the mesh!");
}

bool GPolyMeshUtil::isVertexABoundaryVertex(MeshGraph const& graph, int vertex) {
  auto const place = graph.find(vertex);
  if (place == graph.end()) return A_FAIL(false, 8, "The vertex could not be found in the graph!");
  auto const& neighbours = place->second;
  if (neighbours.empty()) return A_FAIL(true, 8, "The vertex has no edges in the graph!");
  return std::any_of(neighbours.begin(), neighbours.end(),
                     [](auto const& edge) { return MeshGraphFaceAccessor::isBoundary(*edge.second); });
}
