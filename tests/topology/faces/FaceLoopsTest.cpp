/*
 * Checks how a face keeps its chain of boundary loops: adding, removing, swapping, sorting and
 * replacing them, and telling outer loops from holes. The faces are either bare ones on a plane,
 * for the plain list operations, or come from small sheets and solids where edges refer back to
 * their faces. getLoops and getTags turn the linked chain and the edges of a loop into vectors, so
 * that order can be compared as well as content. Much of this rests on pointer identity, so the
 * loops are collected before the operation under test.
 */
#include <gtest/gtest.h>

#include "basalt/Threads.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/faces/RemoveLoopFromFace.h"
#include "topology/geometry/NormalizeGeometryPredicate.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

using Loops = std::vector<EdgeLoop*>;

Loops getLoops(Face* face) {
  Loops loops;
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) loops.push_back(loop);
  return loops;
}

std::vector<int> getTags(EdgeLoop* loop) {
  std::vector<int> tags;
  for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) tags.push_back(it.data()->getTag());
  return tags;
}

TEST(FaceLoopsTest, LoopsFormAChain) {
  Face face(nullptr, new Plane, nullptr, false), other(nullptr, new Plane, nullptr, false);
  // Appending a, then b, then putting c in front gives the chain c, a, b.
  EdgeLoop* const a = face.addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false);
  EdgeLoop* const b = face.addLoop(false, /*withChainEnvelopes=*/true);
  EdgeLoop* const c = face.addLoop(/*atFront=*/true, false);
  EXPECT_EQ(getLoops(&face), (Loops{c, a, b}));
  EXPECT_TRUE(b->hasChainsWithEnvelopes());
  EXPECT_FALSE(a->isOpen());

  {
    // Only its own face can let a loop go.
    DbgReportCapture const reports;
    // Both calls are refused with one report apiece, and the chain of the real owner stays as it
    // was.
    other.removeLoop(a);
    other.deleteLoop(a);
    EXPECT_EQ(reports.count("topology may be corrupted!"), 2);
    EXPECT_EQ(getLoops(&face), (Loops{c, a, b}));
  }
  // Removing only unlinks: the loop lives on with its next pointer cleared, and can be appended
  // again. deleteLoop is for loops that won't be used any more.
  face.removeLoop(a);
  EXPECT_EQ(getLoops(&face), (Loops{c, b}));
  EXPECT_EQ(a->nextLoop(), nullptr);
  face.appendLoop(a);
  face.deleteLoop(c);
  EXPECT_EQ(getLoops(&face), (Loops{b, a}));
  face.removeAllLoops();
  EXPECT_EQ(face.numLoops(), 0);
}

TEST(FaceLoopsTest, LongLoopsGetChains) {
  Owner<Geometry> const geom = makeSheet({makeCircle(200, 5), makeRectangle({-1, -1}, {1, 1})});
  Face* const face = getFace(*geom, 0);
  Arr<EdgeLoop*> loops;
  for (EdgeLoop* loop : getLoops(face)) loops.append(loop);
  EdgeLoop *const outer = loops[0], *const hole = loops[1];
  std::vector<int> const tags = getTags(outer);

  // The long loop is replaced by a new one with chains, both in the face and in the array passed
  // in, while the hole of four edges stays the same object. From here on the old pointer is good
  // for comparing only.
  face->updateEnvelopeOptimizeLoopChains(&loops);
  EXPECT_NE(loops[0], outer);
  EXPECT_EQ(loops[1], hole);
  EXPECT_EQ(getLoops(face), (Loops{loops[0], hole}));
  EXPECT_TRUE(loops[0]->hasChainsWithEnvelopes());
  EXPECT_EQ(getTags(loops[0]), tags);
  EXPECT_NE(face->m_faceFlags & FF_LOOPS_HAVE_CHAINS, 0u);
  Envelope env;
  ASSERT_EQ(face->getEnvelope(&env), ERR_SUCCESS);
  EXPECT_NEAR(env[0][0], -5, 1e-9);
  EXPECT_NEAR(env[1][1], 5, 1e-9);

  // With the chained loop gone, the update clears the flag and measures the hole alone, so the
  // upper corner shrinks from 5 to 1. The array may be null.
  face->deleteLoop(loops[0]);
  face->updateEnvelopeOptimizeLoopChains(nullptr);
  EXPECT_EQ(face->m_faceFlags & FF_LOOPS_HAVE_CHAINS, 0u);
  ASSERT_EQ(face->getEnvelope(&env), ERR_SUCCESS);
  EXPECT_EQ(UV(env[1]), UV(1, 1));
}

TEST(FaceLoopsTest, NeighborsAreFoundByTheirEdges) {
  Owner<Geometry> const box = makeBox();
  for (int i = 0; i < 6; ++i) {
    Arr<Edge*> edges;
    getFace(*box, 0)->findCommonEdges(getFace(*box, i), &edges);
    // Face 0 has no common edges with itself (0) or with face 1, and one with each of the other
    // four.
    EXPECT_EQ(edges.size(), i >= 2) << i;
  }
}

// In the box the edges of the face are also used by its neighbours, so all 12 stay. In the sheet
// the 5 edges of the circle belong to the removed loop alone and go with it, which leaves the 4 of
// the rectangle.
TEST(FaceLoopsTest, LoopGoesWithTheEdgesThatOnlyItHas) {
  struct {
    Owner<Geometry> geom;
    int edgesLeft;
  } const cases[] = {{makeBox(), 12}, {makeSheet({makeCircle(5), makeRectangle({-0.1, -0.1}, {0.1, 0.1})}), 4}};
  for (auto const& test : cases) {
    Face* const face = getFace(*test.geom, 0);
    EXPECT_EQ(removeLoopFromFace(face->getFirstLoop(), test.geom.get()), ERR_SUCCESS);
    EXPECT_EQ(test.geom->allEdgeCount(), test.edgesLeft);
    for (int i = 0; i < test.geom->allEdgeCount(); ++i) {
      Edge const* const edge = test.geom->getEdgeList()[i];
      // An edge that is left must either have lost its link to the face or belong to the loop that
      // is now first.
      EXPECT_TRUE(edge->getSide(face) < 0 || edge->getLoop(face) == face->getFirstLoop());
    }
  }
}

TEST(FaceLoopsTest, FacesExchangeTheirLoops) {
  // Two triangles without a common corner, so no edge has both faces on its sides.
  Owner<Geometry> const geom =
      makePolyhedron({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {5, 5, 0}, {7, 5, 0}, {7, 7, 0}}, {{{0, 1, 2}}, {{3, 4, 5}}});
  Face *const a = getFace(*geom, 0), *const b = getFace(*geom, 1);
  EdgeLoop *const loopA = a->getFirstLoop(), *const loopB = b->getFirstLoop();
  EXPECT_EQ(a->swapEdgeLoops(nullptr), ERR_BAD_ARGUMENTS);
  ASSERT_EQ(a->swapEdgeLoops(b), ERR_SUCCESS);
  EXPECT_EQ(getLoops(a), Loops{loopB});
  EXPECT_EQ(getLoops(b), Loops{loopA});
  // The links back must follow too: from the loop to its face, and from its edges.
  EXPECT_EQ(loopA->getFace(), b);
  EXPECT_EQ(loopA->first()->getFace(0), b);
}

TEST(FaceLoopsTest, LoopsAreSortedByTheTagOfTheirFirstEdge) {
  Owner<Geometry> const geom = makeSheet({makeCircle(3, 9), makeCircle(3, 1), makeCircle(3, 2)});
  Face* const face = getFace(*geom, 0);
  Loops const loops = getLoops(face);
  // Tags 7, -1, 3 give the order 3, 7, -1: ascending, with the untagged loop at the end.
  int const tags[] = {7, -1, 3};
  for (int i = 0; i < 3; ++i) loops[i]->first()->setTag(tags[i]);
  face->normalize(NormalizeGeometryPredicate());
  EXPECT_EQ(getLoops(face), (Loops{loops[2], loops[0], loops[1]}));
}

TEST(FaceLoopsTest, IslandsInHolesAreOuterLoops) {
  // The smallest rectangle lies in the hole, which lies in the largest one. Both results keep the
  // order of the chain, so the island comes before the rectangle around it.
  Owner<Geometry> const sheet =
      makeSheet({makeRectangle({4, 4}, {6, 6}), makeHole({2, 2}, {8, 8}), makeRectangle({0, 0}, {10, 10})});
  Loops const loops = getLoops(getFace(*sheet, 0));
  Arr<EdgeLoop*> outer, inner;
  getFace(*sheet, 0)->getOuterLoops(&outer, &inner);
  EXPECT_EQ(Loops(outer.begin(), outer.end()), (Loops{loops[0], loops[2]}));
  EXPECT_EQ(Loops(inner.begin(), inner.end()), Loops{loops[1]});
}

// Below 32 loops one thread does it, above it may be many: the answers are the same.
TEST(FaceLoopsTest, HolesAreToldFromOuterLoops) {
  // With the two outer rectangles this makes 5 and 62 loops, one count on either side of the
  // limit.
  for (int numHoles : {3, 60}) {
    std::vector<std::vector<UV>> polygons = {makeRectangle({0, 0}, {100, 10})};
    for (int i = 0; i < numHoles; ++i) polygons.push_back(makeRectangle({i + 0.2, 1}, {i + 0.8, 2}));
    polygons.push_back(makeRectangle({0, 20}, {100, 30}));
    for (char const* allowed : {"0", "1"}) {
      ThreadMonitor::setSwitch("ParallelFaceContainmentCheck", allowed);
      Owner<Geometry> const geom = makeSheet(polygons);
      Face* const face = getFace(*geom, 0);
      Loops const loops = getLoops(face);
      // An open loop is left out of both lists, and of the orientation check as well. That is why
      // the expected holes start at index 2 and one wrong loop fewer than numHoles is expected.
      loops[1]->m_isOpen = true;
      Arr<EdgeLoop*> outer, inner;
      face->getOuterLoops(&outer, &inner);
      EXPECT_EQ(Loops(outer.begin(), outer.end()), (Loops{loops.front(), loops.back()}));
      EXPECT_EQ(Loops(inner.begin(), inner.end()), Loops(loops.begin() + 2, loops.end() - 1));

      // The holes run counter-clockwise here.
      Arr<EdgeLoop const*> wrong;
      // Starts out true so that the call has to clear it: the holes are wrong, but the two outer
      // rectangles are right.
      bool allWrong = true;
      EXPECT_FALSE(face->loopsOrientOk(&wrong, &allWrong));
      EXPECT_EQ(wrong.size(), numHoles - 1);
      EXPECT_FALSE(allWrong);
      // The flip reverses which direction counts as right. Now the outer loops are the wrong ones,
      // so the answer is still no. The list of wrong loops may be null.
      face->flipNormal();
      EXPECT_FALSE(face->loopsOrientOk(nullptr, &allWrong));
    }
  }
  // The switch belongs to no object and outlasts the test, so it is left on for those that follow.
  ThreadMonitor::setSwitch("ParallelFaceContainmentCheck", "1");
}

}
