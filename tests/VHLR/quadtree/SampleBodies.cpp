/*
 * Builds bodies, meshes and shared symbols for the tests, and measures what a run has left of
 * them. A node goes into a representation through makeRep, makeSymbol also marks that one as
 * extensible, and makeInstance refers to the symbol by a plain pointer. Of a body, the measuring
 * functions read active edges and faces only.
 */
#include "VHLR/quadtree/SampleBodies.h"

#include <gtest/gtest.h>

Owner<GRep> makeRep(Owner<GNode> node) {
  Owner<GRep> rep(new GRep);
  rep->attachSubNode(node.release());
  return rep;
}

Owner<GPolyMesh> makeMeshBox(XYZ const& low, XYZ const& high) {
  Owner<GPolyMesh> mesh(new GPolyMesh);
  FacetedTopology& topology = *mesh->getFacetedTopologyForWrite();
  // Bits 0, 1 and 2 of the index choose the high x, y and z: point 5 is (high.x, low.y, high.z).
  for (int i = 0; i < 8; ++i)
    topology.addPoint(XYZ(i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z));
  // Corners run counter-clockwise as seen from outside. The first side goes along +y, then along
  // +x, which gives the normal -z.
  int const sides[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
  for (auto const& side : sides) {
    int const halves[2][3] = {{side[0], side[1], side[2]}, {side[0], side[2], side[3]}};
    // Bit k draws the edge from corner k to the next one. 3 leaves out the last edge of the first
    // half, 6 the first edge of the second: the diagonal in both.
    topology.addFacet(halves[0], /*normal=*/nullptr, /*edgeFlags=*/3);
    topology.addFacet(halves[1], /*normal=*/nullptr, /*edgeFlags=*/6);
  }
  return mesh;
}

// Neighbouring facets share an edge. With its ends sorted the set keeps it once, so makeMeshBox
// yields 12 edges, not 24.
static EdgeCounts countMeshEdges(FacetedTopology const& topology) {
  std::set<std::pair<int, int>> drawn;
  for (int i = 0; i < topology.numFacets(); ++i) {
    int corners[3];
    topology.getFacet(i, corners);
    for (int k = 0; k < 3; ++k)
      if (topology.getEdgeFlags(i) >> k & 1) drawn.insert(std::minmax(corners[k], corners[(k + 1) % 3]));
  }
  EdgeCounts counts{int(drawn.size()), int(drawn.size())};
  for (auto const& [a, b] : drawn) counts.visibleLength += vecDist(topology.getPoints()[a], topology.getPoints()[b]);
  return counts;
}

EdgeCounts countEdges(GRep const& rep) {
  if (!rep.getGeometry()) return countMeshEdges(*static_cast<GPolyMesh const&>(*rep.getSubNode(0)).getTopology());
  Arr<Edge const*> edges;
  static_cast<Geometry const&>(*rep.getGeometry()).getEdges(edges, /*activeOnly=*/true);
  EdgeCounts counts{edges.size()};
  for (Edge const* edge : edges) {
    if (edge->getVisibleType() != VT_VISIBLE) continue;
    ++counts.visible;
    counts.visibleLength += edge->approxLength();
  }
  return counts;
}

void expectFilledAreas(GRep const& rep, std::vector<double> const& expected, double tol) {
  std::vector<double> areas;
  for (GFaceIter it(rep.getGeometry(), /*activeOnly=*/true); !it.isDone(); it.increment())
    if (it.current()->getFilling())
      areas.push_back(static_cast<Face const*>(it.current())->computeArea(/*allowNegative=*/true));
  std::sort(areas.begin(), areas.end());
  // Leaves before the loop could read past the shorter list.
  ASSERT_EQ(areas.size(), expected.size());
  for (size_t i = 0; i < areas.size(); ++i) EXPECT_NEAR(areas[i], expected[i], tol);
}

double getFilledArea(GRep const& rep) {
  double area = 0;
  for (GFaceIter it(rep.getGeometry(), /*activeOnly=*/true); !it.isDone(); it.increment())
    if (it.current()->getFilling()) area += static_cast<Face const*>(it.current())->computeArea(/*allowNegative=*/true);
  return area;
}

Owner<GRep> makeSymbol(Owner<GNode> node) {
  Owner<GRep> rep = makeRep(std::move(node));
  rep->m_repFlags |= GRep::RF_EXTENSIBLE;
  return rep;
}

Owner<GNode> makeInstance(Owner<GRep> const& symbol, int id, Trf const& trf) {
  return Owner<GNode>(new GInstance(new SampleSymbolInfo(symbol.get(), ElementId(id), trf)));
}

Trf makeShift(XYZ const& shift) {
  Trf trf;
  std::copy_n(&shift.x, 3, trf.t);
  return trf;
}
