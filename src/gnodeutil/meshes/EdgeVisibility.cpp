/*
 * Works out which edges of a triangle mesh to draw and stores this as flags for each triangle.
 * Every edge starts as drawn; those between two triangles whose normals point the same way are
 * then hidden on both sides.
 */
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/meshes/GPolyMeshUtil.h"
#include "pictor/nodes/brep/FacetedTopology.h"

static char const A_SOURCE[] = "GPolyMeshUtil";

// The corner from which the triangle runs from a to b; -1: it doesn't.
static int findEdge(int const (&triangle)[3], int a, int b) {
  // In the triangle 5, 8, 3 the edge from 3 to 5 is found at corner 2, as the last corner wraps
  // round to the first.
  for (int k = 0; k < 3; ++k)
    if (triangle[k] == a && triangle[(k + 1) % 3] == b) return k;
  return -1;
}

static Arr<int> findVisibleEdges(FacetedTopology const& topology) {
  Arr<int[3]> const& triangles = topology.getFacets();
  int const count = triangles.size();
  Arr<int> visible(count);
  Arr<double[3]> normals(count);
  Arr<Arr<int>> trianglesAt(topology.numPoints());
  for (int t = 0; t < count; ++t) {
    auto const& corners = triangles[t];
    visible[t] = FacetedTopology::ALL_EDGES_DRAWN;
    (void)topology.getTriangleNormal(corners[0], corners[1], corners[2], normals[t]);  // a flat one has none
    // Lists the triangles at each vertex, so that the search for a neighbour needn't go through
    // the whole mesh.
    for (int const corner : corners) trianglesAt[corner].append(t);
  }
  for (int t = 0; t < count; ++t) {
    for (int k = 0; k < 3; ++k) {
      int const a = triangles[t][k], b = triangles[t][(k + 1) % 3];
      if (a >= b) continue;  // the neighbour's turn
      for (int const other : trianglesAt[a]) {
        // A neighbour with the same orientation runs along the shared edge the other way, hence b
        // before a.
        int const twin = other == t ? -1 : findEdge(triangles[other], b, a);
        if (twin < 0 || vecsAreParallel(normals[t], normals[other]) <= 0) continue;
        // Bit k belongs to edge k, so hiding edge 1 clears the bit of value 2. Both triangles are
        // changed, as the pair is met just once.
        visible[t] &= ~(1 << k);
        visible[other] &= ~(1 << twin);
      }
    }
  }
  return visible;
}

bool GPolyMeshUtil::setEdgeVisFlags(FacetedTopology& topology) {
  if (topology.hasEdgeFlags()) return true;
  try {
    // Computed in full before any flags are created, so an exception in this step leaves the mesh
    // without flags.
    Arr<int> const visible = findVisibleEdges(topology);
    topology.createEdgeFlags(0);
    for (int t = 0; t < visible.size(); ++t) topology.setEdgeFlags(t, visible[t]);
  } catch (...) {
    A_WARN(8, "Exception in GPolyMeshUtil::setEdgeVisFlags()");
  }
  // Reached after new flags were set and after an exception alike; the result doesn't tell the two
  // apart.
  return false;
}
