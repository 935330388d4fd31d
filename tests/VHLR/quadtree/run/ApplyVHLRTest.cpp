#include "VHLR/quadtree/run/ApplyVHLR.h"

#include <gtest/gtest.h>

#include "VHLR/HiddenLineRun.h"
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

}
