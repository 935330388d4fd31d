/*
 * Checks how the controller decides that two edges with common ends coincide, and how it finds the
 * start, middle and end of an edge. Both depend on the middle point, which tells a bent edge from
 * a straight one.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "intersection/edgeCrossings/SampleFaceWithEdges.h"
#include "topology/SampleSolids.h"

namespace {

struct Fixture {
  Owner<Geometry> const first = makeBox(), second = makeBox();
  BooleanController controller{first.get(), second.get(), false, false, true};
  SampleFaceWithEdges face;
};

TEST(EdgeCoincidenceTest, EdgesBetweenTheSameEndsAreComparedAtTheirMiddle) {
  struct {
    double height;
    bool areCoincident;
  } const cases[] = {{0, true}, {0.9, true}, {1.1, false}, {1e5, false}};
  for (auto const& c : cases) {
    Fixture f;
    double const tol = f.controller.m_pTessEpsCntrl->getVertexEps();
    // Only the middle differs, by a multiple of the vertex tolerance: 0.9 of it still coincides,
    // 1.1 does not.
    Edge const *const bent = f.face.addEdge({{0, 0}, {1, c.height * tol}, {2, 0}}), *const straight = f.face.addEdge(
                                                                                        {{0, 0}, {2, 0}});
    bool areCoincident;
    EXPECT_EQ(f.controller.checkEdgeCoincidence(bent, straight, &areCoincident), ERR_SUCCESS);
    EXPECT_EQ(areCoincident, c.areCoincident) << c.height;
  }
}

TEST(EdgeCoincidenceTest, SpecialPointsAreKept) {
  Fixture f;
  Edge* const edge = f.face.addEdge({{0, 0}, {1, 1}, {4, 0}});
  XYZ const expected[] = {{0, 0, 0}, {1, 1, 0}, {4, 0, 0}};
  for (int round = 0; round < 2; ++round) {
    for (int selector : {0, 1, 2}) {
      XYZ pnt;
      EXPECT_EQ(f.controller.getSpecialEdgePnt(edge, selector, &pnt), ERR_SUCCESS);
      EXPECT_LT(vecDist(pnt, expected[selector]), 1e-9) << selector;
    }
    // Wipes the points in the edge itself, so the second round can only succeed with what the
    // controller has remembered.
    edge->m_pnts[0] = edge->m_first = edge->m_last = EdgePnt();
  }
}

}
