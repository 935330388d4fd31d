#include "VHLR/quadtree/run/ApplyVHLR.h"

#include <gtest/gtest.h>

#include <bit>

#include "VHLR/HiddenLineRun.h"
#include "pictor/curves/GPolyLine.h"
#include "topology/SampleSolids.h"

namespace {

// From the direction of a corner of the unit cube, or from above.
GView makeCornerView() {
  XYZ right(-1, 1, 0), up(-1, -1, 2), origin;
  (void)right.unit();
  (void)up.unit();
  double const page[2] = {0, 0};
  return GView::makeParallel(right, up, origin, 1, page);
}

Owner<GRep> makeRep(Owner<Geometry> geom) {
  Owner<GRep> rep(new GRep);
  rep->attachSubNode(geom.release());
  return rep;
}

struct EdgeCounts {
  int all = 0, visible = 0;
  double visibleLength = 0;
};

EdgeCounts countEdges(GRep const& rep) {
  EdgeCounts counts;
  Arr<Edge const*> edges;
  static_cast<Geometry const&>(*rep.getGeometry()).getEdges(edges, /*activeOnly=*/true);
  for (Edge const* edge : edges) {
    ++counts.all;
    if (edge->getVisibleType() != VT_VISIBLE) continue;
    ++counts.visible;
    counts.visibleLength += edge->approxLength();
  }
  return counts;
}

void expectEdges(GRep const& rep, int all, int visible, double visibleLength) {
  EdgeCounts const counts = countEdges(rep);
  EXPECT_EQ(counts.all, all);
  EXPECT_EQ(counts.visible, visible);
  EXPECT_NEAR(counts.visibleLength, visibleLength, 1e-6);
}

TEST(ApplyVHLRTest, CubeHidesItsBack) {
  struct {
    GView view;
    int numVisible;
  } const cases[] = {{makeCornerView(), 9}, {GView(), 4}};
  for (auto const& test : cases) {
    Owner<GRep> const rep = makeRep(makeBox());
    HiddenLineRun run(test.view);
    run.add(rep.get());
    run.run();
    expectEdges(*rep, 12, test.numVisible, test.numVisible);
  }
}

TEST(ApplyVHLRTest, BlockHidesBarBehindIt) {
  for (bool const isBarFirst : {false, true}) {
    Owner<GRep> const block = makeRep(makeBoxBetween({-1, -1, 4}, {1, 1, 5}));
    Owner<GRep> const bar = makeRep(makeBoxBetween({-3, -0.5, 0}, {3, 0.5, 1}));
    HiddenLineRun run((GView()));
    run.add(isBarFirst ? bar.get() : block.get());
    run.add(isBarFirst ? block.get() : bar.get());
    run.run();
    expectEdges(*block, 12, 4, 8);
    expectEdges(*bar, 16, 6, 10);
  }
}

// Nodes that a run has added.
Arr<GNode const*> getNewNodes(GRep const& rep) {
  Arr<GNode const*> nodes;
  for (int i = 1; i < rep.numSubNodes(); ++i) {
    auto const* const group = dynamic_cast<GGroup const*>(rep.getSubNode(i));
    for (int k = 0; group && k < group->numSubNodes(); ++k) nodes.append(group->getSubNode(k));
  }
  return nodes;
}

TEST(ApplyVHLRTest, CylinderGetsItsOutlines) {
  // Seen along x, in which direction its seams lie.
  XYZ const right(0, 1, 0), up(0, 0, 1), origin;
  double const page[2] = {0, 0};
  Owner<GRep> const rep = makeRep(makeCylinder(1, 2));
  HiddenLineRun run(GView::makeParallel(right, up, origin, 1, page));
  run.add(rep.get());
  run.run();
  Arr<GNode const*> const nodes = getNewNodes(*rep);
  ASSERT_EQ(nodes.size(), 2);
  double sum = 0;
  for (GNode const* node : nodes) {
    auto const* const polyline = dynamic_cast<GPolyLine const*>(node);
    ASSERT_TRUE(polyline);
    XYZ const start = polyline->getCoord(0), end = polyline->getCoord(polyline->getNumCoords() - 1);
    EXPECT_NEAR(vecDist(start, end), 2, 1e-6);
    EXPECT_NEAR(std::abs(start.y), 1, 1e-3);
    sum += start.y;
  }
  EXPECT_NEAR(sum, 0, 1e-6);
}

// The unit cube. Diagonals are not drawn.
Owner<GPolyMesh> makeCubeMesh() {
  Owner<GPolyMesh> mesh(new GPolyMesh);
  FacetedTopology& topology = *mesh->getFacetedTopologyForWrite();
  for (int i = 0; i < 8; ++i) topology.addPoint(XYZ(i & 1, i >> 1 & 1, i >> 2));
  int const sides[6][4] = {{0, 2, 3, 1}, {4, 5, 7, 6}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 4, 6, 2}, {1, 3, 7, 5}};
  for (auto const& side : sides) {
    int const halves[2][3] = {{side[0], side[1], side[2]}, {side[0], side[2], side[3]}};
    topology.addFacet(halves[0], nullptr, 3);
    topology.addFacet(halves[1], nullptr, 6);
  }
  return mesh;
}

TEST(ApplyVHLRTest, MeshesHideTheirBack) {
  Owner<GRep> const rep(new GRep);
  GPolyMesh* const mesh = makeCubeMesh().release();
  rep->attachSubNode(mesh);
  HiddenLineRun run(makeCornerView());
  run.add(rep.get());
  run.run();

  FacetedTopology const& topology = *mesh->getTopology();
  ASSERT_EQ(topology.numFacets(), 12);
  std::multiset<std::set<int>> drawn;
  for (int i = 0; i < 12; ++i) {
    int corners[3];
    topology.getFacet(i, corners);
    for (int k = 0; k < 3; ++k)
      if (topology.getEdgeFlags(i) >> k & 1) drawn.insert({corners[k], corners[(k + 1) % 3]});
  }
  // Those that don't meet at the origin, from both of their sides.
  EXPECT_EQ(drawn.size(), 18u);
  for (std::set<int> const& edge : drawn) {
    EXPECT_FALSE(edge.count(0));
    EXPECT_EQ(std::popcount(unsigned(*edge.begin() ^ *edge.rbegin())), 1);
  }
}

Owner<Geometry> makeRectangleAt(double width, double height, double z) {
  double const x = width / 2, y = height / 2;
  return makePolyhedron({{-x, -y, z}, {x, -y, z}, {x, y, z}, {-x, y, z}}, {{{0, 1, 2, 3}}});
}

TEST(ApplyVHLRTest, PerspectiveShadowsGrow) {
  Owner<GRep> const front = makeRep(makeRectangleAt(2, 2, -1000)), back = makeRep(makeRectangleAt(12, 2, -2000));
  double const page[2] = {0, 0};
  HiddenLineRun run(GView::makePerspective(XYZ(), XYZ(1, 0, 0), XYZ(0, 1, 0), 1000, 1, 10000, page));
  run.add(front.get());
  run.add(back.get());
  run.run();
  expectEdges(*front, 4, 4, 8);
  expectEdges(*back, 8, 6, 20);
}

}
