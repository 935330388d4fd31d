/*
 * Tests how the loops of a face are grouped into components, each an outer loop with the holes
 * directly inside it. SquaresWithIsland supplies the nested loops for the grouping, for the loop
 * tree and for the containment analyzer. The grouping is queried for holes, edges, envelopes,
 * points and boundary polygons. Faces whose holes have no outer loop must yield an error and no
 * components.
 */
#include "faceops/queries/FaceComponents.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceContainmentAnalyzer.h"
#include "faceops/queries/LoopTreeNode.h"
#include "topology/SampleSolids.h"
#include "topology/faceting/FacetingInfo.h"

namespace {

// A square with a hole, an island in the hole, and a square apart.
struct SquaresWithIsland {
  // Owns the face below and must be declared before it, since members are initialized in order of
  // declaration.
  Owner<Geometry> geom = makeSheet({makeRectangle({0, 0}, {10, 10}), makeHole({2, 2}, {8, 8}),
                                    makeRectangle({4, 4}, {6, 6}), makeRectangle({20, 0}, {25, 5})});
  Face* face = getFace(*geom, 0);
};

TEST(FaceComponentsTest, HolesBelongToTheInnermostOuterLoop) {
  SquaresWithIsland const sample;
  Err err;
  FaceComponents const components(sample.face, &err);
  EXPECT_EQ(err, ERR_SUCCESS);
  ASSERT_EQ(components.numComponents(), 3);
  EdgeLoop const *outer, *around;
  Arr<EdgeLoop const*> holes;
  int numEdges[3], numHoles[3];
  // Components follow the order of their outer loops in the face: large square, island, square
  // apart. Only the first has a hole, so it counts 4 + 4 edges and the others 4.
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(components.getLoopsForComponent(i, &outer, &holes), ERR_SUCCESS);
    numHoles[i] = holes.size();
    numEdges[i] = 0;
    ConstFaceCompEdgeIter edges;
    EXPECT_EQ(edges.init(&components, i), ERR_SUCCESS);
    for (; !edges.isDone(); edges.increment()) numEdges[i] += edges.m_pCurEdge != nullptr;
  }
  EXPECT_EQ(std::vector(numHoles, numHoles + 3), (std::vector{1, 0, 0}));
  EXPECT_EQ(std::vector(numEdges, numEdges + 3), (std::vector{8, 4, 4}));
  EXPECT_EQ(components.getContainingCCWLoop(0, &around), ERR_SUCCESS);
  EXPECT_EQ(around, sample.face->getFirstLoop());
  Envelope envelope;
  EXPECT_EQ(components.getEnvelopeForComponent(2, &envelope), ERR_SUCCESS);
  UV low, high;
  ASSERT_EQ(envelope.getCorners(low, high), ERR_SUCCESS);
  EXPECT_TRUE(vecAlmostEqual2d(low, UV(20, 0)) && vecAlmostEqual2d(high, UV(25, 5)));

  // The point {3, 3} is in the hole and belongs to no component. {5, 5} is inside the island only,
  // although the large square surrounds it too.
  struct {
    UV pnt;
    PntWithinState states[3];
  } const cases[] = {
      {{1, 1}, {PNT_INSIDE, PNT_OUTSIDE, PNT_OUTSIDE}},
      {{3, 3}, {PNT_OUTSIDE, PNT_OUTSIDE, PNT_OUTSIDE}},
      {{5, 5}, {PNT_OUTSIDE, PNT_INSIDE, PNT_OUTSIDE}},
      {{20, 1}, {PNT_OUTSIDE, PNT_OUTSIDE, PNT_ON_BOUNDARY}},
  };
  for (auto const& test : cases) {
    for (int i = 0; i < 3; ++i) {
      for (bool const usePolygons : {false, true}) {
        PntWithinState state;
        EXPECT_EQ(components.isPntWithinComponent(i, test.pnt, 1e-6, &state, usePolygons, false), ERR_SUCCESS);
        // Polygons may count their border as outside.
        if (usePolygons && test.states[i] == PNT_ON_BOUNDARY) continue;
        EXPECT_EQ(state, test.states[i]) << test.pnt.u << " in " << i;
      }
    }
  }
}

TEST(FaceComponentsTest, StrayHolesEmptyTheGrouping) {
  // The hole reaches from 3 to 5 in u, past the side of the first square at 4, so no outer loop
  // contains it.
  Owner<Geometry> const sheet =
      makeSheet({makeRectangle({0, 0}, {4, 4}), makeRectangle({8, 0}, {9, 1}), makeHole({3, 2}, {5, 5})});
  Face* const face = getFace(*sheet, 0);
  DbgReportCapture reports;
  Err err;
  // One stray hole discards the whole grouping, including the two valid squares.
  EXPECT_EQ(FaceComponents(face, &err).numComponents(), 0);
  EXPECT_EQ(err, ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("is not contained in any counter-clockwise loop"), 1);

  face->removeAllLoops();
  EXPECT_EQ(FaceComponents(face, &err).numComponents(), 0);
  EXPECT_EQ(err, ERR_BAD_ARGUMENTS);
  // The capture is still the first one: a face without loops gives the same error but adds no
  // report.
  EXPECT_EQ(reports.get().size(), 1);
}

// The outline goes from {9, 5} out to {12, 5} and back. Removing the tip leaves {9, 5} twice in a
// row, so a second removal follows, with its own report. Seven points become 5, and with the 4 of
// the hole that makes 9.
TEST(FaceComponentsTest, SpikesAreLeftOutOfTheBoundary) {
  Owner<Geometry> const sheet =
      makeSheet({{{0, 0}, {9, 0}, {9, 5}, {12, 5}, {9, 5}, {9, 9}, {0, 9}}, makeHole({1, 1}, {2, 2})});
  FaceComponents const components(getFace(*sheet, 0));
  DbgReportCapture reports;
  Arr<int> sizes;
  Arr<double[2]> uvs;
  TriInputBndInfo info;
  EXPECT_EQ(components.getUVsForOneFaceComponent(0, 1, false, 0, false, false, &sizes, &uvs, &info), ERR_SUCCESS);
  ASSERT_EQ(sizes.size(), 2);
  EXPECT_TRUE(sizes[0] == 5 && sizes[1] == 4 && uvs.size() == 9);
  EXPECT_EQ(info.m_numPntsInLoop.size(), 0);
  EXPECT_EQ(reports.count("is removing a point from a \"back-and-forth\" segment"), 1);
  EXPECT_EQ(reports.count("is removing a point (again)"), 1);
}

TEST(LoopTreeNodeTest, NestingDoesNotDependOnTheOrder) {
  SquaresWithIsland const sample;
  Arr<EdgeLoop const*> loops;
  for (EdgeLoop const* loop = sample.face->getFirstLoop(); loop; loop = loop->nextLoop()) loops.append(loop);
  Arr<EdgeLoop const*> const inOrder = loops;
  // Index 0 is the large square, 1 its hole, 2 the island, 3 the square apart. Orders such as 2,
  // 1, 0 insert the inner loops first, so a later loop has to take over nodes already in the tree.
  int const orders[][4] = {{0, 1, 2, 3}, {2, 1, 0, 3}, {1, 3, 2, 0}, {3, 2, 0, 1}};
  for (auto const& order : orders) {
    for (int i = 0; i < 4; ++i) loops[i] = inOrder[order[i]];
    LoopTreeNode root;
    buildLoopTree(loops, &root);
    // Only the large square and the square apart have no loop around them.
    ASSERT_EQ(root.m_children.size(), 2);
    // Each loop but the island is around the next one.
    LoopTreeNode const* node = root.m_children[root.m_children[0]->m_pLoop == inOrder[0] ? 0 : 1];
    for (int depth = 0; depth < 3; ++depth) {
      EXPECT_EQ(node->m_pLoop, inOrder[depth]);
      // The stored index refers to the permuted array that was passed in, not to the order in the
      // face.
      EXPECT_EQ(node->m_idx, loops.find(inOrder[depth]));
      // The comparison gives 1 for the square and the hole, and 0 for the island, which ends the
      // chain.
      ASSERT_EQ(node->m_children.size(), depth < 2);
      if (depth < 2) node = node->m_children[0];
    }
  }
}

TEST(FaceContainmentAnalyzerTest, AnswersLikeTheFace) {
  SquaresWithIsland const sample;
  TessEpsCntrl const tol;
  FaceContainmentAnalyzer analyzer(sample.face, tol);
  // A grid of 60 by 24 points, 0.5 apart, from {-2, -1} to {27.5, 10.5}: i = 61 gives {-1.5,
  // -0.5}. It reaches beyond all loops and hits their sides exactly, so boundary answers are
  // compared as well.
  for (int i = 0; i < 60 * 24; ++i) {
    UV const pnt(i % 60 * 0.5 - 2, i / 60 * 0.5 - 1);
    PntWithinState state, expected;
    XYZ xyz;
    ASSERT_EQ(analyzer.containsPoint(pnt, &state, xyz), ERR_SUCCESS);
    // Uses the same tolerances as the analyzer. Otherwise the two could differ near the sides.
    ASSERT_EQ(sample.face->isPntWithinFace(pnt, tol.getVertexEps(), &expected), ERR_SUCCESS);
    ASSERT_EQ(state, expected) << pnt.u << ", " << pnt.v;
    ASSERT_TRUE(almostEqual(xyz, XYZ(pnt.u, pnt.v, 0)));
  }
}

}
