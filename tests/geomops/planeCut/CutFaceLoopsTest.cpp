/*
 * Takes the face of a flat sheet apart, has buildLoopsFromCutEdges join its edges again and checks
 * how many loops come out, whether they are closed and that no edge is lost. For this, takeEdges
 * empties the face and hands over its loose edges, and the same face is then passed in to be
 * filled. The last test stands apart: it asks which old edge of a cut box lies in the place of a
 * given one.
 */
#include "geomops/planeCut/CutFaceLoops.h"

#include <gtest/gtest.h>

#include "geomops/planeCut/SamplePlaneCut.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

// The edges of the face, without any links, in disorder.
static Arr<Edge*> takeEdges(Face* face) {
  // The edges are gathered before removeAllLoops, as the iterator walks the loops. Links are
  // cleared on this face's side alone. The swaps then turn an even number of edges round: a b c d
  // becomes d c b a.
  Arr<Edge*> edges;
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) edges.append(it.data());
  face->removeAllLoops();
  for (Edge* edge : edges) {
    edge->setNext(nullptr, edge->getSide(face));
    edge->setPrev(nullptr, edge->getSide(face));
  }
  for (int i = 0; i + 1 < edges.size(); i += 2) std::swap(edges[i], edges[edges.size() - 1 - i]);
  return edges;
}

TEST(CutFaceLoops, EdgesInAnyOrderBecomeLoops) {
  struct Case {
    char const* name;
    std::vector<std::vector<UV>> polygons;
    bool isAmbiguous;
  };
  Case const cases[] = {
      {"one", {makeRectangle({0, 0}, {1, 1})}, false},
      {"apart", {makeRectangle({0, 0}, {1, 1}), makeRectangle({2, 0.1}, {3, 1.3})}, false},
      {"corner to corner", {makeRectangle({0, 0}, {1, 1}), makeRectangle({1, 1}, {2, 3})}, true},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    Owner<Geometry> const sheet = makeSheet(c.polygons);
    Face* const face = getFace(*sheet, 0);
    Arr<Edge*> const edges = takeEdges(face);
    // Starts as the opposite of the expected answer, so that a call which leaves it unset fails.
    bool isAmbiguous = !c.isAmbiguous;
    ASSERT_EQ(
        buildLoopsFromCutEdges(face, &edges, TessEpsCntrl(), /*useSideFlag=*/true, /*rebuildFlag=*/false, &isAmbiguous),
        ERR_SUCCESS);
    EXPECT_EQ(isAmbiguous, c.isAmbiguous);
    int numEdges = 0;
    for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
      EXPECT_FALSE(loop->isOpen());
      for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) ++numEdges;
    }
    EXPECT_EQ(numEdges, edges.size());
  }
}

// An edge between two faces doesn't go on along a free border.
TEST(CutFaceLoops, FreeBordersAreJoinedAmongThemselves) {
  for (bool const useSideFlag : {true, false}) {
    Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
    Face* const face = getFace(*sheet, 0);
    Arr<Edge*> const edges = takeEdges(face);
    // Gives one edge a neighbour on its other side. With the side flag it then makes a loop apart
    // from the free edges; without the flag they close up into one.
    edges[0]->setFace(1 - edges[0]->getSide(face), new Face(nullptr, new Plane, sheet.get(), /*normalFlipped=*/false));
    ASSERT_EQ(buildLoopsFromCutEdges(face, &edges, TessEpsCntrl(), useSideFlag, /*rebuildFlag=*/false,
                                     /*ambiguous=*/nullptr),
              ERR_SUCCESS);
    EXPECT_EQ(face->numLoops(), useSideFlag ? 2 : 1);
    EXPECT_EQ(face->getFirstLoop()->isOpen(), useSideFlag);
  }
}

TEST(CutFaceLoops, MergedEdgesTakeTheTagOfTheOldEdgeInTheirPlace) {
  Owner<Geometry> const box = makeBox();
  SamplePlaneCut cut(*box, {0, 0, 1}, {0, 0, 1});
  Arr<CutPoint> cutPoints;
  // Comes before the lookups, as it records the four edges of this face, which lie in the plane z
  // = 1.
  cut.cutEdges(getFace(*box, 1), &cutPoints);
  ASSERT_EQ(cut.m_ctx.m_edgesInCutPlane.size(), 4u);
  int tag = 0;
  for (ConstEdgeLoopIter it(getFace(*box, 1)); !it.isDone(); it.increment()) {
    EXPECT_EQ(findTagOfCoincidentOldEdge(&cut.m_ctx, it.data(), &tag), ERR_SUCCESS);
    EXPECT_EQ(tag, it.data()->getTag());
  }
  EXPECT_EQ(findTagOfCoincidentOldEdge(&cut.m_ctx, getFace(*box, 0)->getFirstLoop()->first(), &tag), ERR_FAILURE);
  EXPECT_EQ(tag, -1);
  EXPECT_EQ(findTagOfCoincidentOldEdge(&cut.m_ctx, nullptr, &tag), ERR_BAD_ARGUMENTS);
}
